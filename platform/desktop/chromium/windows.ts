import { setTimeout as delay } from 'node:timers/promises'
import type {
  AppWindow,
  Desktop,
  Page,
  PageGoneReason,
  Unsubscribe,
  ViewOptions,
  WindowOptions,
  Windows,
} from '../contract'
import { Listeners } from '../listeners'
import type { Browser } from './browser'
import type { DevToolsSession } from './devtools-connection'
import { reportDownloads } from './downloads'
import { editMenu } from './edit-menu'
import { type FrameMargins, NO_MARGINS, withFrame } from './frame-margins'
import { ChromiumPage, type PageAnswer, type PageQuestion, type PageServices } from './page'
import { askUser } from './page-question'
import type { SiteProfile } from './profiles/site-profile'
import { ChromiumView } from './view'
import { ChromiumWebPage } from './web-page'
import { ChromiumWindow, type WindowKeeper } from './window'
import { type FrameState, plainState, type WindowKind } from './window-frame'
import { type OpenedWindow, WindowOpener } from './window-opener'
import type { X11Frames } from './x11-frames'

const FIRST_PICTURE_MS = 1500
/** Size of the pop-up that a site opens: large enough for any page on which a user signs in. */
const POP_UP_SIZE = { width: 600, height: 700 }

/** Manages all windows of the application. They all belong to one browser. */
export class ChromiumWindows implements Windows {
  readonly #services: PageServices
  readonly #system: Pick<Desktop, 'dialogs' | 'menus' | 'power' | 'screen'>
  readonly #windows = new Map<ChromiumWindow, Promise<OpenedWindow>>()
  /** All views with their windows, from the lowest view to the topmost one. */
  readonly #views = new Map<ChromiumView, ChromiumWindow>()
  readonly #byTarget = new Map<string, ChromiumWindow | ChromiumView>()
  /** The pop-ups of sites, each with the view from which it came, directly or by way of another pop-up. */
  readonly #popUps = new Map<ChromiumWindow, ChromiumView>()
  readonly #windowFocused = new Listeners<[AppWindow]>()
  readonly #lastClosed = new Listeners()
  #opener: WindowOpener | null = null
  #frames: X11Frames | null = null
  #lastId = 0

  constructor(services: PageServices, system: Pick<Desktop, 'dialogs' | 'menus' | 'power' | 'screen'>) {
    this.#services = services
    this.#system = system
  }

  /** Resolves to the session of the browser's hidden page. */
  async start(browser: Browser, frames: X11Frames | null): Promise<DevToolsSession> {
    const { browser: session } = browser.connection
    session.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
      this.#byTarget.get(targetId)?.page.reportGone(goneReason(status), errorCode),
    )
    session.on('Target.targetDestroyed', ({ targetId }) => {
      this.#byTarget.get(targetId)?.markClosed()
      this.#byTarget.delete(targetId)
    })
    reportDownloads(session)
    this.#frames = frames
    this.#opener = await WindowOpener.start(browser, frames)
    this.#opener.popUps.add((opener, popUp) => this.#takePopUp(opener, popUp))
    return this.#opener.origin
  }

  /** Opens a hidden page in the profile, runs `work` with it, and closes it. */
  async withPageOf(profile: SiteProfile, work: (session: DevToolsSession) => Promise<void>): Promise<void> {
    if (!this.#opener) throw new Error('Profiles have pages once the application is ready')
    const { targetId, session } = await this.#opener.open(
      { x: 0, y: 0, width: 1, height: 1 },
      'overlay',
      profile,
    )
    await work(session).finally(() => this.#opener?.close(targetId))
  }

  /** Opens the first window ahead: the browser needs longer for that than the application to prepare. */
  openAhead(): void {
    this.#opener?.openAhead()
  }

  /** Creates a window of the application. `popUp` is the browser's window if a site has already opened it. */
  create(options: WindowOptions, popUp?: Promise<OpenedWindow>): ChromiumWindow {
    const opener = this.#opener
    if (!opener) throw new Error('Windows can be made once the application is ready')
    const id = ++this.#lastId
    const kind = kindOf(options)
    const margins = kind === 'common' ? (this.#frames?.usualMargins ?? NO_MARGINS) : NO_MARGINS
    const state = initialState(options, margins)
    const opened = popUp ?? opener.open(state.bounds, kind, options.page.profile as SiteProfile)
    const page = new ChromiumPage(id, opened, this.#services, {
      bridge: options.page.bridge,
      language: options.page.language,
      userAgent: options.page.userAgent,
      title: options.title,
      isOutside: Boolean(popUp),
      isPopUp: Boolean(popUp),
      // A pop-up may always close: its page also asks (`beforeunload`) when it only loads another document.
      mayClose: () => Boolean(popUp) || window.leave(),
      onPressed: () => window.takePress(),
      onTitleBarPulled: kind === 'bare' ? start => window.pull(start) : undefined,
      hasSearch: kind === 'common' || kind === 'bare',
      onEditMenuWanted: wish => {
        const items = editMenu(wish, command => void page.edit(command).catch(() => {}))
        this.#system.menus.popUp(items, window, wish.point)
      },
      toggleDeveloperTools: async () => opener.toggleDeveloperTools((await opened).targetId),
      ask: question => this.#ask(question, window),
    })
    const { screen } = this.#system
    const keeper: WindowKeeper = {
      workArea: () => screen.displayNearest(screen.cursorPoint()).workArea,
      onFocused: focused => this.#windowFocused.emit(focused),
      onClosed: closed => this.#forget(closed),
      addView: (owner, view) => this.#addView(owner, view),
      discard: discarded => this.#discard(discarded),
    }
    const window = new ChromiumWindow(id, page, state, keeper)
    if (kind === 'overlay') this.#hideBehindLock(window)
    this.#windows.set(window, opened)
    // All pages stand still while the browser opens a window: further windows have to wait until the first
    // one, for which the user is waiting, has painted.
    if (id === 1) opener.holdUntil(firstPicture(window))
    opened.then(
      async ({ targetId, frame }) => {
        this.#byTarget.set(targetId, window)
        const owner = await this.#windows.get(options.parent as ChromiumWindow)
        if (owner) frame.stayAbove(owner.frame.handle, options.modal ?? false)
        if (!window.isDestroyed()) window.attach(frame)
      },
      () => window.markClosed(),
    )
    if (options.center !== false && options.x === undefined) window.center()
    return window
  }

  /** The pages of all windows and views. */
  pages(): ChromiumPage[] {
    return [...this.#windows.keys(), ...this.#views.keys()].map(({ page }) => page)
  }

  all(): ChromiumWindow[] {
    return [...this.#windows.keys()]
  }

  focused(): ChromiumWindow | null {
    return this.all().find(window => window.isFocused()) ?? null
  }

  fromPage(page: Page): ChromiumWindow | null {
    return this.all().find(window => window.page === page) ?? null
  }

  onWindowFocused(listener: (window: AppWindow) => void): Unsubscribe {
    return this.#windowFocused.add(listener)
  }

  onLastClosed(listener: () => void): Unsubscribe {
    return this.#lastClosed.add(listener)
  }

  #hideBehindLock(window: ChromiumWindow): void {
    const { power } = this.#system
    const follow = () => window.setScreenLocked(power.isScreenLocked())
    const undo = [power.on('lock-screen', follow), power.on('unlock-screen', follow)]
    window.onClosed(() => {
      for (const remove of undo) remove()
    })
    follow()
  }

  #ask(question: PageQuestion, window: ChromiumWindow): Promise<PageAnswer> {
    return askUser(question, { dialogs: this.#system.dialogs, language: this.#services.language(), window })
  }

  #addView(window: ChromiumWindow, options: ViewOptions): ChromiumView {
    const opener = this.#opener!
    const opened = opener.open(options.bounds, 'view', options.page.profile as SiteProfile)
    const page = new ChromiumWebPage(++this.#lastId, opened, this.#services, {
      bridge: options.page.bridge,
      language: options.page.language,
      userAgent: options.page.userAgent,
      mayClose: () => true,
      onPressed: () => options.focusable !== false && view.focus(),
      focus: () => view.requestFocus(),
      toDisplay: point => view.toDisplay(point),
      toggleDeveloperTools: async () => opener.toggleDeveloperTools((await opened).targetId),
      onQuestion: () => view.takeStill(),
      ask: question => view.standStillWhile(this.#ask(question, window)),
    })
    const view = new ChromiumView(page, options, {
      origin: () => window.bounds(),
      onRaised: raised => {
        this.#views.delete(raised)
        this.#views.set(raised, window)
      },
      onClosed: closed => {
        this.#views.delete(closed)
        for (const [popUp, origin] of this.#popUps) if (origin === closed) popUp.destroy()
      },
      discard: () =>
        opened.then(
          ({ targetId }) => opener.close(targetId),
          () => {},
        ),
    })
    this.#views.set(view, window)
    Promise.all([opened, this.#windows.get(window)]).then(
      ([{ targetId, frame }, stage]) => {
        this.#byTarget.set(targetId, view)
        stage!.frame.addView(frame)
        view.attach(frame)
        this.#stackFrom(view)
      },
      () => view.markClosed(),
    )
    return view
  }

  /** Creates the application's window for a pop-up. It stays above the page that has opened it. */
  #takePopUp(openerId: string, popUp: Promise<OpenedWindow>): void {
    const opener = this.#byTarget.get(openerId)
    const isView = opener instanceof ChromiumView
    const view = isView ? opener : this.#popUps.get(opener!)
    const parent = isView ? this.#views.get(opener) : opener
    const window = this.create({ ...POP_UP_SIZE, parent, page: {} }, popUp)
    if (view) {
      this.#popUps.set(window, view)
      popUp.then(nameItsHost, () => {})
      window.focus()
      view.page.reportPopUp(window)
    } else {
      // The page that has opened the pop-up is gone: close the pop-up, too.
      window.destroy()
    }
  }

  /** Raises this view and all that belong above it, in their order: the browser opens views in any order. */
  #stackFrom(lowest: ChromiumView): void {
    const all = [...this.#views]
    const window = this.#views.get(lowest)
    for (const [view, owner] of all.slice(all.findIndex(([view]) => view === lowest))) {
      if (owner === window) view.raise()
    }
  }

  #forget(window: ChromiumWindow): void {
    for (const [view, owner] of this.#views) if (owner === window) view.close()
    this.#windows.delete(window)
    this.#popUps.delete(window)
    if (!this.#windows.size) this.#lastClosed.emit()
  }

  #discard(window: ChromiumWindow): void {
    this.#windows.get(window)?.then(
      ({ targetId }) => this.#opener?.close(targetId),
      () => {},
    )
  }
}

/**
 * Puts the site's host in front of a pop-up's title: the window shows no address, and users have to know
 * where they sign in.
 */
function nameItsHost({ targetId, session, frame }: OpenedWindow): void {
  session.on('Runtime.executionContextCreated', ({ context: { auxData, origin } }) => {
    const isPage = auxData.isDefault && auxData.frameId === targetId
    // An empty document has its opener's origin, or none: then the title begins with "about:blank".
    if (isPage) frame.nameHost(URL.canParse(origin) ? new URL(origin).host : 'about:blank')
  })
}

function kindOf({ frame = true, alwaysOnTop, titleBarStyle = 'default' }: WindowOptions): WindowKind {
  if (frame) return titleBarStyle === 'default' ? 'common' : 'bare'
  return alwaysOnTop ? 'overlay' : 'stage'
}

function initialState(options: WindowOptions, margins: FrameMargins): FrameState {
  const { x = 0, y = 0, width, height } = options
  const size = options.useContentSize ? withFrame(options, margins) : { width, height }
  return {
    ...plainState({ x, y, ...size }),
    margins,
    isVisible: options.show ?? true,
    isResizable: options.resizable ?? true,
    isMaximizable: options.maximizable ?? true,
    minimumSize: { width: options.minWidth ?? 0, height: options.minHeight ?? 0 },
    isAlwaysOnTop: options.alwaysOnTop ?? false,
    skipsTaskbar: options.skipTaskbar ?? false,
    isFocusable: options.focusable ?? true,
    backgroundColor: options.backgroundColor ?? null,
    hasPicture: false,
    isStill: false,
  }
}

/**
 * Resolves when the window has painted or closed, but after `FIRST_PICTURE_MS` at the latest: other windows
 * are waiting for it.
 */
function firstPicture(window: ChromiumWindow): Promise<void> {
  const shown = new Promise<void>(resolve => {
    window.onReadyToShow(resolve)
    window.onClosed(resolve)
  })
  return Promise.race([shown, delay(FIRST_PICTURE_MS, undefined, { ref: false })])
}

const GONE_REASONS: Record<string, PageGoneReason> = {
  normal: 'clean-exit',
  abnormal: 'abnormal-exit',
  killed: 'killed',
  crashed: 'crashed',
  oom: 'oom',
  'oom killed': 'oom',
  'failed to launch': 'launch-failed',
  'integrity failure': 'integrity-failure',
}

const goneReason = (status: string) => GONE_REASONS[status] ?? 'crashed'
