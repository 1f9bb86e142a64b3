import type { DevToolsSession } from './devtools-connection'

interface DownloadRules {
  /** Asked as soon as the page begins with a file. */
  isWanted(): boolean
  onArrived(file: string): void
}

/**
 * Tells of each file that a page brings to the computer. The browser leaves it to whoever wants to know that, to refuse files
 * that come by the dozen; its own question to the user nobody would see.
 */
export async function followDownloads(
  page: DevToolsSession,
  { isWanted, onArrived }: DownloadRules,
): Promise<void> {
  const { browser } = page
  const { targetInfo } = await page.send('Target.getTargetInfo')
  const { browserContextId } = targetInfo
  const awaited = new Set<string>()
  page.on('Page.downloadWillBegin', ({ guid }) => {
    if (isWanted()) awaited.add(guid)
    else browser.post('Browser.cancelDownload', { guid, browserContextId })
  })
  const stop = browser.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
    if (state !== 'inProgress' && awaited.delete(guid) && filePath) onArrived(filePath)
  })
  page.ended.add(stop)
  browser.post('Browser.setDownloadBehavior', { behavior: 'default', browserContextId, eventsEnabled: true })
}
