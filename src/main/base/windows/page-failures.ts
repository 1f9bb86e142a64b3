import type { Page } from '#desktop/contract'
import { logError } from '../log'

/** What the scripts of one of our own pages fail with. */
export function logPageFailures(page: Pick<Page, 'onConsoleMessage'>, window: string): void {
  page.onConsoleMessage(({ level, text }) => {
    const [name] = /\b\w*(?:Error|Exception)\b/.exec(text) ?? []
    if (level !== 'error' || !name) return
    const [message] = text.split(/\n +at /)
    logError(`[nuv] ${window} page`, Object.assign(new Error(message), { name, stack: text }))
  })
}
