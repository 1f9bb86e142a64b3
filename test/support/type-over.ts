import type { Page } from 'puppeteer-core'

/**
 * Replaces the text of a field as a user does: selects it and types over it. Puppeteer's own `fill` empties
 * the field without an event, and a page that renders before the first key restores the old text.
 */
export async function typeOver(page: Page, selector: string, text: string): Promise<void> {
  await page.locator(selector).click()
  await page.keyboard.down('Control')
  await page.keyboard.press('a')
  await page.keyboard.up('Control')
  await page.keyboard.sendCharacter(text)
}
