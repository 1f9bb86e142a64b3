import type { Page } from 'puppeteer-core'

/**
 * Puts a text in place of what a field holds. The package's own `fill` empties the field behind the page's back, and the
 * page writes the old text into it again when it is drawn anew before the first key.
 */
export async function typeOver(page: Page, selector: string, text: string): Promise<void> {
  await page.locator(selector).click()
  await page.keyboard.down('Control')
  await page.keyboard.press('a')
  await page.keyboard.up('Control')
  await page.keyboard.sendCharacter(text)
}
