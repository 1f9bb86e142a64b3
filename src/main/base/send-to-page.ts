import type { AppWindow, Page } from '#desktop/contract'

/** Sends a message to a page. Returns false when the page is gone or the message couldn't be sent. */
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
