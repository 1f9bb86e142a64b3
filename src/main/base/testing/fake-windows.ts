import type { AppWindow, Page, Rectangle, Size, View, WindowOptions, Windows } from '#desktop/contract'
import { Emitter } from './emitter'

export class FakePage extends Emitter implements Page {
  readonly id: number
  readonly sent: { channel: string; args: unknown[] }[] = []
  address = ''
  state: 'alive' | 'crashed' | 'destroyed' = 'alive'
  hasTextField = true

  constructor(id: number) {
    super()
    this.id = id
  }

  /** What the page got on a channel, oldest first. */
  received(channel: string): unknown[] {
    return this.sent.filter(message => message.channel === channel).map(({ args }) => args[0])
  }

  crash(reason = 'crashed', exitCode = 5): void {
    this.state = 'crashed'
    this.emit('gone', { reason, exitCode })
  }

  send(channel: string, ...args: unknown[]): void {
    this.sent.push({ channel, args: structuredClone(args) })
  }
  url = () => this.address
  isDestroyed = () => this.state === 'destroyed'
  isCrashed = () => this.state === 'crashed'
  isLoading = () => false
  reload(): void {
    this.state = 'alive'
    this.emit('loadStarted')
    this.emit('loadFinished')
  }
  async insertStyleSheet(): Promise<void> {}
  async drawn(): Promise<void> {}
  takesText = async () => this.hasTextField
  toggleDeveloperTools(): void {}
  async setContent(): Promise<void> {}
  printToPdf = async () => new Uint8Array()

  onLoadStarted: Page['onLoadStarted'] = this.heard('loadStarted')
  onLoadFinished: Page['onLoadFinished'] = this.heard('loadFinished')
  onLoadFailed: Page['onLoadFailed'] = this.heard('loadFailed')
  onGone: Page['onGone'] = this.heard('gone')
  onUnresponsive: Page['onUnresponsive'] = this.heard('unresponsive')
  onConsoleMessage: Page['onConsoleMessage'] = this.heard('consoleMessage')
  onKey: Page['onKey'] = this.heard('key')
  onNavigation: Page['onNavigation'] = this.heard('navigation')
  onWindowWanted: Page['onWindowWanted'] = this.heard('windowWanted')
}

export class FakeWindow extends Emitter implements AppWindow {
  readonly id: number
  readonly page: FakePage
  readonly options: WindowOptions
  readonly #windows: FakeWindows
  #bounds: Rectangle
  isResizable: boolean
  ignoresMouse = false
  shape: Rectangle[] | null = null
  #isVisible: boolean
  #isMinimized = false
  #isMaximized = false
  #isAlwaysOnTop: boolean
  #isFocusable: boolean

  constructor(id: number, options: WindowOptions, windows: FakeWindows) {
    super()
    const { x = 0, y = 0, width, height, show = true, resizable = true, alwaysOnTop = false } = options
    this.id = id
    this.page = new FakePage(id)
    this.options = options
    this.#windows = windows
    this.#bounds = { x, y, width, height }
    this.#isVisible = show
    this.isResizable = resizable
    this.#isAlwaysOnTop = alwaysOnTop
    this.#isFocusable = options.focusable ?? true
  }

  async loadUrl(url: string): Promise<void> {
    await this.#windows.load(url)
    this.page.address = url
    this.page.reload()
  }

  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    this.#isVisible = true
  }
  hide(): void {
    this.#isVisible = false
    this.#windows.giveFocus(this, false)
  }
  focus(): void {
    if (this.#isVisible && this.#isFocusable) this.#windows.giveFocus(this, true)
  }
  restore(): void {
    this.#isMinimized = false
  }
  minimize(): void {
    this.#isMinimized = true
  }
  unmaximize(): void {
    this.#isMaximized = false
  }
  leaveFullScreen(): void {}
  moveToTop(): void {}
  center(): void {}
  close(): void {
    if (!this.isPrevented('close')) this.destroy()
  }
  destroy(): void {
    if (this.isDestroyed()) return
    this.hide()
    this.page.state = 'destroyed'
    this.#windows.forget(this)
    this.emit('closed')
  }

  isDestroyed = () => this.page.isDestroyed()
  isVisible = () => this.#isVisible
  isFocused = () => this.#windows.focused() === this
  isMinimized = () => this.#isMinimized
  isMaximized = () => this.#isMaximized
  isAlwaysOnTop = () => this.#isAlwaysOnTop
  bounds = () => ({ ...this.#bounds })
  setBounds(bounds: Partial<Rectangle>): void {
    this.#bounds = { ...this.#bounds, ...bounds }
  }
  contentSize = () => ({ width: this.#bounds.width, height: this.#bounds.height })
  setContentSize(size: Size): void {
    this.setBounds(size)
  }
  setMinimumSize(): void {}
  setResizable(isResizable: boolean): void {
    this.isResizable = isResizable
  }
  setAlwaysOnTop(isOnTop: boolean): void {
    this.#isAlwaysOnTop = isOnTop
  }
  setVisibleOnAllWorkspaces(): void {}
  setExcludedFromWindowsMenu(): void {}
  setSkipTaskbar(): void {}
  setFocusable(isFocusable: boolean): void {
    this.#isFocusable = isFocusable
    if (!isFocusable) this.#windows.giveFocus(this, false)
  }
  setIgnoreMouse(ignoresMouse: boolean): void {
    this.ignoresMouse = ignoresMouse
  }
  setShape(shape: Rectangle[] | null): void {
    this.shape = shape
  }
  setTitleBarOverlay(): void {}
  nativeHandle = () => new Uint8Array(8)
  addView = (): View => {
    throw new Error('No views here')
  }

  onReadyToShow: AppWindow['onReadyToShow'] = this.heard('readyToShow')
  onClose: AppWindow['onClose'] = this.heard('close')
  onClosed: AppWindow['onClosed'] = this.heard('closed')
  onFocus: AppWindow['onFocus'] = this.heard('focus')
  onBlur: AppWindow['onBlur'] = this.heard('blur')
}

export class FakeWindows implements Windows {
  /** Every window there ever was. */
  readonly created: FakeWindow[] = []
  #open: FakeWindow[] = []
  #focused: FakeWindow | null = null
  /** A test puts a failing or waiting load here. */
  load: (url: string) => Promise<void> = async () => {}

  create(options: WindowOptions): FakeWindow {
    const window = new FakeWindow(this.created.length + 1, options, this)
    this.created.push(window)
    this.#open.push(window)
    return window
  }
  all = () => [...this.#open]
  focused = () => this.#focused
  fromPage = (page: Page) => this.#open.find(window => window.page === page) ?? null

  forget(window: FakeWindow): void {
    this.#open = this.#open.filter(other => other !== window)
  }
  giveFocus(window: FakeWindow, hasFocus: boolean): void {
    if (hasFocus === (this.#focused === window)) return
    const before = this.#focused
    this.#focused = hasFocus ? window : null
    before?.emit('blur')
    if (hasFocus) window.emit('focus')
  }
}
