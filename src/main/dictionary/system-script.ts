import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { platformName } from '../base/platform'

/** An address book of many thousand names fits. */
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024

/** Only macOS lets applications read its contacts, its dictionary and its text replacements. */
export function requireMacOs(platform = platformName()): void {
  if (platform !== 'macos') throw new Error('unsupported-platform')
}

/** Runs a script of the system's own automation, in JavaScript, and gives its last value. */
export async function runSystemScript(script: string, timeout: number): Promise<string> {
  const { stdout } = await promisify(execFile)('osascript', ['-l', 'JavaScript', '-e', script], {
    timeout,
    maxBuffer: MAX_OUTPUT_BYTES,
  })
  return stdout.trim()
}
