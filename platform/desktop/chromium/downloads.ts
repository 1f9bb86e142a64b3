import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'

/**
 * Makes the browser report the paths of downloaded files, for the pages of all profiles. To be called before
 * a site's profile is opened: in the profile that was used last, this switches off the browser's own limits
 * on downloads.
 */
export const reportDownloads = (browser: DevToolsSession): void =>
  browser.post('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true })

/**
 * The files that a site downloads. The browser lets a site download one file by itself, and would then ask
 * the user, who can't see that question. So once the user has clicked or pressed a key in the page, this
 * class limits the downloads: after a second file the site has to wait for the next click or key.
 */
export class Downloads {
  /** Emitted with the path of a file that has been downloaded. */
  readonly arrived = new Listeners<[file: string]>()
  readonly #page: DevToolsSession
  readonly #awaited = new Set<string>()
  #isAllowed = false
  #countSincePress = 0

  constructor(page: DevToolsSession) {
    this.#page = page
    this.follow(page)
    const stop = page.browser.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
      if (state !== 'inProgress' && this.#awaited.delete(guid) && filePath) this.arrived.emit(filePath)
    })
    page.ended.add(stop)
  }

  /** Also follows the downloads of a frame, even if the frame is gone before its file is complete. */
  follow(frame: DevToolsSession): void {
    frame.on('Page.downloadWillBegin', ({ guid }) => {
      this.#awaited.add(guid)
      this.#countSincePress += 1
      if (this.#countSincePress > 1) this.#allow(false)
    })
  }

  /**
   * Called when the user has clicked in the page, or pressed Enter or Space there, perhaps on a link to a
   * file: allows downloads again.
   */
  takePress(): void {
    this.#countSincePress = 0
    this.#allow(true)
  }

  #allow(isAllowed: boolean): void {
    if (isAllowed === this.#isAllowed) return
    this.#isAllowed = isAllowed
    this.#page.post('Page.setDownloadBehavior', { behavior: isAllowed ? 'default' : 'deny' })
  }
}
