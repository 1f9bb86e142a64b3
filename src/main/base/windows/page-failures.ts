import type { Page } from '#desktop/contract'
import { logError } from '../log'

/** Logs the errors that scripts of a page report on its console. */
export function logPageFailures(page: Pick<Page, 'onConsoleMessage'>, window: string): void {
  page.onConsoleMessage(({ level, text }) => {
    const [name] = /\b\w*(?:Error|Exception)\b/.exec(text) ?? []
    if (level !== 'error' || !name) return
    const [message] = text.split(/\n +at /)
    logError(`[nuv] ${window} page`, Object.assign(new Error(message), { name, stack: text }))
  })
}
