import { failureText } from '../diagnostics/failure-text'

/** For whoever reads the log. Lines without this beginning would be shown to the user as the program's status. */
export function log(text: string, error?: unknown): void {
  process.stderr.write(`[nuv-runtime] ${text}${error === undefined ? '' : `: ${failureText(error)}`}\n`)
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
