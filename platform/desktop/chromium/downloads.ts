import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'

/**
 * Has the browser tell where files lie that its pages have brought, those of all profiles. To be said before there is one: it
 * gives up its own care in the profile that was used last.
 */
export const hearOfDownloads = (browser: DevToolsSession): void =>
  browser.post('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true })

/**
 * The files that a site brings to the computer. The browser lets it bring one by itself, and would then ask a user who can't
 * see the question. From their first press on we see to it that files don't come by the dozen: after a second one the site
 * has to wait for the next press.
 */
export class Downloads {
  /** Where the file lies. */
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

  /** Also a frame of the page, which may be gone before its file is there. */
  follow(frame: DevToolsSession): void {
    frame.on('Page.downloadWillBegin', ({ guid }) => {
      this.#awaited.add(guid)
      this.#countSincePress += 1
      if (this.#countSincePress > 1) this.#allow(false)
    })
  }

  /** The user has pressed something there, which may be a link to a file. */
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
