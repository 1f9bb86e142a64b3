import { createHash } from 'node:crypto'
import path from 'node:path'

/** Longest path of a socket that Linux allows, in bytes. */
const LONGEST_PATH = 107

/** Returns the path of the socket on which the application awaits its helper: one for each data folder. */
export function resolveDealerSocketPath(userDataFolder: string, platform: string = process.platform): string {
  const usual = path.join(userDataFolder, 'dealer-helper.sock')
  const isTooLong = platform === 'darwin' || Buffer.byteLength(usual) > LONGEST_PATH
  if (platform === 'win32' || !isTooLong) return usual
  const name = createHash('sha256').update(userDataFolder).digest('hex').slice(0, 12)
  return `/tmp/nuv-dealer-${name}/helper.sock`
}
