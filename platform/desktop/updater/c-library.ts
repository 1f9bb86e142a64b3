import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** The version of this system's C library. Programs that were built with a newer one may not run here. */
export async function cLibraryVersion(): Promise<string> {
  const { stdout } = await promisify(execFile)('getconf', ['GNU_LIBC_VERSION'])
  return stdout.replace('glibc', '').trim()
}
