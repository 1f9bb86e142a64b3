import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** That of this system: programs that were built with a newer one may not run on it. */
export async function cLibraryVersion(): Promise<string> {
  const { stdout } = await promisify(execFile)('getconf', ['GNU_LIBC_VERSION'])
  return stdout.replace('glibc', '').trim()
}
