import { Listeners } from '../desktop/listeners'
import { failureText } from '../diagnostics/failure-text'

/**
 * Listeners for failures in the back end. Each gets a line of text, which the applications that use the back
 * end write to their logs.
 */
export const failures = new Listeners<[line: string]>()

export function reportFailure(what: string, error?: unknown): void {
  const line = `[nuv-backend] ${what}${error === undefined ? '' : `: ${failureText(error)}`}`
  if (failures.size === 0) console.error(line)
  failures.emit(line)
}
