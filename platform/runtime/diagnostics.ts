import { failureText } from '../diagnostics/failure-text'

/**
 * Writes a line to the log. It begins with a prefix, because the main process shows lines without it to the
 * user as the runtime program's status.
 */
export function log(text: string, error?: unknown): void {
  process.stderr.write(`[nuv-runtime] ${text}${error === undefined ? '' : `: ${failureText(error)}`}\n`)
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
