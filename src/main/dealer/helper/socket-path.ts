import { createHash } from 'node:crypto'
import path from 'node:path'

/** What systems allow for the path of a socket, in bytes. */
const LONGEST_PATH = 107

/** Where the application listens for its helper: for each data folder at a place of its own. */
export function resolveDealerSocketPath(userDataFolder: string, platform: string = process.platform): string {
  const usual = path.join(userDataFolder, 'dealer-helper.sock')
  const isTooLong = platform === 'darwin' || Buffer.byteLength(usual) > LONGEST_PATH
  if (platform === 'win32' || !isTooLong) return usual
  const name = createHash('sha256').update(userDataFolder).digest('hex').slice(0, 12)
  return `/tmp/nuv-dealer-${name}/helper.sock`
}
