import { execFile } from 'node:child_process'
import { hostname } from 'node:os'
import { promisify } from 'node:util'

const execute = promisify(execFile)

/**
 * Returns the name of this computer for phones: on macOS the name that the user has given it, elsewhere the
 * host name.
 */
export async function desktopDisplayName(
  platform: string = process.platform,
  host = hostname(),
  run: (
    program: string,
    args: string[],
    options: { timeout: number },
  ) => Promise<{ stdout: string }> = execute,
): Promise<string> {
  const fallback = host.replace(/\.local$/i, '') || 'Nuvra'
  if (platform !== 'darwin') return fallback
  try {
    const { stdout } = await run('/usr/sbin/scutil', ['--get', 'ComputerName'], { timeout: 1000 })
    return stdout.trim() || fallback
  } catch {
    return fallback
  }
}
