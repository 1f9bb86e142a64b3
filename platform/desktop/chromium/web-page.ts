import { setTimeout as delay } from 'node:timers/promises'
import type Protocol from 'devtools-protocol'
import type { AppWindow, MenuTarget, PageGoneReason, Unsubscribe, WebPage } from '../contract'
import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'
import { Downloads } from './downloads'
import { LoadFailure } from './load-failure'
import { ChromiumPage, type OpenedPage, type PageServices, type PageSetup } from './page'
import type { PageMessageHandler } from './page-messages'
import { PROFILE_START_ADDRESS } from './page-scripts'
import { Pulse } from './pulse'
import { followFrames } from './site-frames'

export interface WebPageSetup extends PageSetup {
  /** Requests the keyboard focus for the page. */
  focus(): void
  /** Converts a point of the page into a point of the screen. */
  toDisplay(point: Point): Point
}

type Point = MenuTarget['point']
type NavigationStart = Parameters<Parameters<WebPage['onNavigationStarted']>[0]>[0]
type Arrival = Parameters<Parameters<WebPage['onNavigated']>[0]>[0]

const NOWHERE = { currentIndex: 0, entries: [] as Protocol.Page.NavigationEntry[] }

/** The page of a view. With a bridge it is a page of the application; without one it is an outside site. */
export class ChromiumWebPage extends ChromiumPage implements WebPage {
  readonly #setup: WebPageSetup
  readonly #pulse: Pulse
  #title = ''
  #isLoading = false
  /** True while a dialog of the browser is open in the page, which answers nothing until it is closed. */
  #awaitsUser = false
  #downloads: Downloads | null = null
  #history = NOWHERE
  #arrival: Promise<void> | null = null
  /** Called when the application has ended the page's process, which isn't reported as a crash. */
  #onProcessEnded: (() => void) | null = null
  #wasLost = false

  readonly #loadingChanged = new Listeners<[boolean]>()
  readonly #navigationStarted = new Listeners<[NavigationStart]>()
  readonly #navigated = new Listeners<[Arrival]>()
  readonly #documentReady = new Listeners()
  readonly #titleChanged = new Listeners<[string]>()
  readonly #responsive = new Listeners()
  readonly #focused = new Listeners()
  readonly #menuWanted = new Listeners<[MenuTarget]>()
  readonly #popUp = new Listeners<[AppWindow]>()
  readonly #downloaded = new Listeners<[string]>()
  readonly #closed = new Listeners()

  constructor(id: number, opened: Promise<OpenedPage>, services: PageServices, setup: WebPageSetup) {
    super(id, opened, services, { ...setup, isOutside: !setup.bridge })
    this.#setup = setup
    this.#pulse = new Pulse({
      ask: () => this.evaluate('0'),
      onSilent: () => this.unresponsive.emit(),
      onAnswer: () => this.#responsive.emit(),
    })
    this.gone.add(() => {
      this.#pulse.stop()
      this.#isLoading = false
    })
  }

  async loadUrl(url: string): Promise<void> {
    if (this.#pulse.isSilent) await this.#endProcess()
    await this.load(url)
    await this.#arrival
  }

  override reload(): void {
    if (this.#pulse.isSilent) this.#endProcess().then(() => super.reload())
    else super.reload()
  }

  title(): string {
    return this.#title
  }

  override isLoading(): boolean {
    return this.#isLoading
  }

  canGoBack(): boolean {
    return this.#neighbour(-1) !== undefined
  }

  canGoForward(): boolean {
    return this.#neighbour(1) !== undefined
  }

  goBack(): void {
    this.#goTo(this.#neighbour(-1))
  }

  goForward(): void {
    this.#goTo(this.#neighbour(1))
  }

  focus(): void {
    this.#setup.focus()
  }

  async run(script: string): Promise<unknown> {
    const session = await this.ready
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async capture(quality: number): Promise<Uint8Array> {
    const session = await this.ready
    const { data } = await session.send('Page.captureScreenshot', {
      format: 'jpeg',
      quality,
      optimizeForSpeed: true,
    })
    return Buffer.from(data, 'base64')
  }

  onLoadingChanged = (listener: (isLoading: boolean) => void): Unsubscribe =>
    this.#loadingChanged.add(listener)
  onNavigationStarted = (listener: (to: NavigationStart) => void): Unsubscribe =>
    this.#navigationStarted.add(listener)
  onNavigated = (listener: (to: Arrival) => void): Unsubscribe => this.#navigated.add(listener)
  onDocumentReady = (listener: () => void): Unsubscribe => this.#documentReady.add(listener)
  onTitleChanged = (listener: (title: string) => void): Unsubscribe => this.#titleChanged.add(listener)
  onResponsive = (listener: () => void): Unsubscribe => this.#responsive.add(listener)
  onFocus = (listener: () => void): Unsubscribe => this.#focused.add(listener)
  onMenuWanted = (listener: (target: MenuTarget) => void): Unsubscribe => this.#menuWanted.add(listener)
  onPopUp = (listener: (popUp: AppWindow) => void): Unsubscribe => this.#popUp.add(listener)
  onDownloaded = (listener: (file: string) => void): Unsubscribe => this.#downloaded.add(listener)
  onClosed = (listener: () => void): Unsubscribe => this.#closed.add(listener)

  reportPopUp(popUp: AppWindow): void {
    this.#popUp.emit(popUp)
  }

  reportClosed(): void {
    this.#closed.emit()
  }

  /** Called when the page has got the keyboard focus. */
  reportFocus(): void {
    this.#focused.emit()
    // Send the new page a key after a crash: until then, the browser keeps the user's keys from it.
    if (this.#wasLost) this.session?.post('Input.dispatchKeyEvent', { type: 'keyUp' })
    this.#wasLost = false
  }

  override reportGone(reason: PageGoneReason, exitCode: number): void {
    this.#wasLost = true
    const onEnded = this.#onProcessEnded
    this.#onProcessEnded = null
    if (onEnded) onEnded()
    else super.reportGone(reason, exitCode)
  }

  override markDestroyed(): void {
    super.markDestroyed()
    this.#onProcessEnded?.()
    this.#pulse.stop()
    this.#isLoading = false
  }

  protected override offerMenu({ point, ...target }: MenuTarget): void {
    this.#menuWanted.emit({ point: this.#setup.toDisplay(point), ...target })
  }

  protected override takeTitle(title: string): void {
    if (title === this.#title) return
    this.#title = title
    this.#titleChanged.emit(title)
  }

  protected override listen(session: DevToolsSession): void {
    super.listen(session)
    if (this.setup.isOutside) {
      const downloads = new Downloads(session)
      this.#downloads = downloads
      downloads.arrived.add(file => this.#downloaded.emit(file))
      followFrames(session, this.messageHandler(), this.key.size > 0, frame => downloads.follow(frame))
    }
    const isMain = (frameId: string) => frameId === this.mainFrame
    session.on('Page.frameStartedLoading', ({ frameId }) => isMain(frameId) && this.#setLoading(true))
    session.on('Page.frameStoppedLoading', ({ frameId }) => isMain(frameId) && this.#setLoading(false))
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (!isMain(frameId)) return
      const isSameDocument = /sameDocument$/i.test(navigationType)
      this.#navigationStarted.emit({ url, isRedirect: false, isSameDocument })
    })
    session.on('Fetch.requestPaused', ({ frameId, resourceType, redirectedRequestId, request }) => {
      if (resourceType !== 'Document' || !isMain(frameId)) return
      this.#pulse.awaitDocument()
      if (!redirectedRequestId) return
      this.#navigationStarted.emit({ url: request.url, isRedirect: true, isSameDocument: false })
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId || frame.url.startsWith(PROFILE_START_ADDRESS)) return
      this.#awaitsUser = false
      // The browser tells only the user why a link or a reload has failed: report a general error.
      if (frame.unreachableUrl) {
        this.reportFailure(new LoadFailure('net::ERR_FAILED', frame.unreachableUrl), frame.loaderId)
      }
      this.#arrival = this.#arrive({ url: this.url(), isSameDocument: false })
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isMain(frameId)) this.#arrive({ url, isSameDocument: true })
    })
    session.on('Page.domContentEventFired', () => this.#documentReady.emit())
    session.on('Page.javascriptDialogOpening', () => this.#awaitUser(true))
    session.on('Page.javascriptDialogClosed', () => this.#awaitUser(false))
  }

  protected override messageHandler(): PageMessageHandler {
    const handler = super.messageHandler()
    const onPressed = () => {
      this.#downloads?.takePress()
      handler.onPressed()
    }
    return {
      ...handler,
      onPressed,
      onDropped: () => this.focus(),
      onPrinting: isPrinting => this.#awaitUser(isPrinting),
    }
  }

  #awaitUser(awaitsUser: boolean): void {
    this.#awaitsUser = awaitsUser
    if (awaitsUser) this.#pulse.stop()
    else this.#pulse.start()
  }

  /** Ends the process of a page that hangs: it couldn't load another document. */
  #endProcess(): Promise<void> {
    this.#pulse.stop()
    // The browser doesn't end the process of a page that is loading another document: stop that first.
    // `onLoadingChanged` isn't called, since no document has loaded.
    this.#isLoading = false
    this.session?.post('Page.stopLoading')
    return new Promise(resolve => {
      this.#onProcessEnded = resolve
      this.session?.post('Page.crash')
    })
  }

  #setLoading(isLoading: boolean): void {
    if (!this.#awaitsUser) this.#pulse.start()
    if (isLoading === this.#isLoading) return
    this.#isLoading = isLoading
    this.#loadingChanged.emit(isLoading)
  }

  /** Reports a navigation once the history is known, since listeners may ask whether the page can go back. */
  async #arrive(at: Arrival): Promise<void> {
    this.#history = await this.#readHistory()
    const { currentIndex, entries } = this.#history
    // A busy browser may have loaded the profile's start address before that could be stopped: remove it from
    // the history, so that the user can't go back to it.
    if (currentIndex > 0 && entries[0]?.url.startsWith(PROFILE_START_ADDRESS)) {
      await this.session?.send('Page.resetNavigationHistory').catch(() => {})
      this.#history = await this.#readHistory()
    }
    this.#navigated.emit(at)
  }

  /**
   * Reads the history of the page. A page that has just navigated to another site changes its process, and
   * can't answer for a moment: then ask again.
   */
  async #readHistory(attempts = 50): Promise<typeof NOWHERE> {
    const history = await this.session?.send('Page.getNavigationHistory').catch(() => null)
    if (history || !attempts || this.isDestroyed()) return history ?? NOWHERE
    await delay(20)
    return this.#readHistory(attempts - 1)
  }

  #neighbour(distance: -1 | 1): Protocol.Page.NavigationEntry | undefined {
    const { currentIndex, entries } = this.#history
    const entry = entries[currentIndex + distance]
    // Every page begins with an empty document, to which the user must not go back.
    return entry?.url.startsWith('about:blank') ? undefined : entry
  }

  #goTo(entry: Protocol.Page.NavigationEntry | undefined): void {
    if (entry) this.session?.post('Page.navigateToHistoryEntry', { entryId: entry.id })
  }
}
