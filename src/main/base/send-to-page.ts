import type { AppWindow, Page } from '#desktop/contract'

/** False when the page is gone or the message could not be sent. */
export function sendToWebContents(page: Page | null, channel: string, ...args: unknown[]): boolean {
  if (!page || page.isDestroyed()) return false
  try {
    page.send(channel, ...args)
    return true
  } catch {
    return false
  }
}

export function sendToWindow(window: AppWindow | null, channel: string, ...args: unknown[]): boolean {
  return !!window && !window.isDestroyed() && sendToWebContents(window.page, channel, ...args)
}
