import { getDesktop } from '../main/base/desktop'
import { describeError } from '../main/base/dev-log'

/** Only development builds write it; the application copies the lines into its own error output. */
export function dealerDebugLog(message: string, error?: unknown): void {
  if (getDesktop().app.isPackaged) return
  const cause = error === undefined ? '' : ` ${describeError(error)}`
  process.stderr.write(`[dealer-helper ${new Date().toISOString()}] ${message}${cause}\n`)
}
