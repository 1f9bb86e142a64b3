import { Listeners } from '../desktop/listeners'
import { failureText } from '../diagnostics/failure-text'

/** Emits a line of text for each failure in the back end. Applications write these lines to their logs. */
export const failures = new Listeners<[line: string]>()

export function reportFailure(what: string, error?: unknown): void {
  const line = `[nuv-backend] ${what}${error === undefined ? '' : `: ${failureText(error)}`}`
  if (failures.size === 0) console.error(line)
  failures.emit(line)
}
