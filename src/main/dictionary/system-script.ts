import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { platformName } from '../base/platform'

/** Most output that a script may have: enough for an address book of many thousand names. */
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024

/** Throws on other systems: contacts, dictionary and text replacements are read only on macOS. */
export function requireMacOs(platform = platformName()): void {
  if (platform !== 'macos') throw new Error('unsupported-platform')
}

/** Runs JavaScript with `osascript`, the automation of macOS. Resolves to the value of the last statement. */
export async function runSystemScript(script: string, timeout: number): Promise<string> {
  const { stdout } = await promisify(execFile)('osascript', ['-l', 'JavaScript', '-e', script], {
    timeout,
    maxBuffer: MAX_OUTPUT_BYTES,
  })
  return stdout.trim()
}
