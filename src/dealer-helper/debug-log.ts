import { getDesktop } from '../main/base/desktop'
import { describeError } from '../main/base/dev-log'

/** In development builds, writes a line to the error output, which the application copies into its own. */
export function dealerDebugLog(message: string, error?: unknown): void {
  if (getDesktop().app.isPackaged) return
  const cause = error === undefined ? '' : ` ${describeError(error)}`
  process.stderr.write(`[dealer-helper ${new Date().toISOString()}] ${message}${cause}\n`)
}
