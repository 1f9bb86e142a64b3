import type { Page } from 'puppeteer-core'

/**
 * Returns the position and size of a window on the screen, without the frame that the desktop draws around it.
 * The browser always knows the position. The page may not: `screenX` and `screenY` are sometimes wrong from
 * the moment when the window is shown until it is moved.
 */
export async function windowBounds(page: Page) {
  const bounds = await page.browser().getWindowBounds(await page.windowId())
  const { left = 0, top = 0, width = 0, height = 0 } = bounds
  return { x: left, y: top, width, height }
}
