import { readdirSync, statSync } from 'node:fs'
import path from 'node:path'
import type { DevToolsSession } from './devtools-connection'

/**
 * Tells of each file that the page has brought to the computer. The browser would say itself where it lies, but only to
 * somebody who takes over the downloads, and with them the care that no site starts them by the dozen.
 */
export function followDownloads(
  session: DevToolsSession,
  getFolder: () => string,
  onArrived: (file: string) => void,
): void {
  const names = new Map<string, string>()
  session.on('Page.downloadWillBegin', ({ guid, suggestedFilename }) => names.set(guid, suggestedFilename))
  session.on('Page.downloadProgress', ({ guid, state }) => {
    const name = names.get(guid)
    if (state === 'inProgress' || !name) return
    names.delete(guid)
    // The browser makes it for the first file.
    const folder = getFolder()
    const file = state === 'completed' && latestNamed(name, folder)
    if (file) onArrived(path.join(folder, file))
  })
}

/** Where the name is taken, the browser adds a number: "report (1).pdf". */
function latestNamed(name: string, folder: string): string | undefined {
  const isNamed = (file: string) => file === name || file.replace(/ \(\d+\)(?=\.[^ ]*$|$)/, '') === name
  try {
    const arrival = (file: string) => statSync(path.join(folder, file)).ctimeMs
    return readdirSync(folder)
      .filter(isNamed)
      .sort((one, other) => arrival(other) - arrival(one))[0]
  } catch {
    // Its user has been quicker and has put it elsewhere.
    return undefined
  }
}
