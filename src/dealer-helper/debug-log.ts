import { getDesktop } from '../main/base/desktop'
import { describeError } from '../main/base/dev-log'

/**
 * Writes a line to the error output in development builds. The application copies the helper's lines into its
 * own error output.
 */
export function dealerDebugLog(message: string, error?: unknown): void {
  if (getDesktop().app.isPackaged) return
  const cause = error === undefined ? '' : ` ${describeError(error)}`
  process.stderr.write(`[dealer-helper ${new Date().toISOString()}] ${message}${cause}\n`)
}
