// What the application may ask of the desktop shell that runs it. Everything above this file could run on
// another shell: write another folder beside `chromium/` that gives a `Desktop`.
//
// Unless a method answers with a promise it answers at once, from state that the shell keeps itself.
// Every `on...` method gives back the function that removes the listener.

export type Unsubscribe = () => void

export interface Desktop {
  app: Application
  windows: Windows
  profiles: Profiles
  messages: Messages
  schemes: UrlSchemes
  menus: Menus
  dialogs: Dialogs
  shortcuts: GlobalShortcuts
  screen: Screen
  power: Power
  theme: Theme
  network: Network
  permissions: Permissions
  clipboard: Clipboard
  /** Null where things can't be dragged from one application to another. */
  drags: Drags | null
  vault: Vault
  images: Images
  outside: Outside
  updates: Updates
}

// ---------------------------------------------------------------------------------------------------------
// Application

/** An event whose default outcome a listener can stop. */
export interface CancellableEvent {
  preventDefault(): void
  readonly defaultPrevented: boolean
}

/** Why no window can be shown any more, until a new start. */
export interface WindowsLoss {
  /** For the log. */
  reason: string
  /** The display is gone: a new start would find none. */
  isDisplayGone: boolean
}

/**
 * What should show the windows is not installed, doesn't answer, or ends at once: then the error's message is what it said.
 * Or there is no display for them.
 */
export type StartFailure = 'BROWSER_MISSING' | 'BROWSER_SILENT' | 'BROWSER_ENDED' | 'DISPLAY_MISSING'

export type FolderName = 'app-data' | 'user-data' | 'logs' | 'temp' | 'resources' | 'desktop'

export interface Application {
  /** True for the program that a user starts, false for the development start. Known before anything runs. */
  readonly isPackaged: boolean
  readonly name: string
  readonly version: string
  /** How to start this same version again, as a second process with an environment of its own. */
  readonly executable: { path: string; args: string[] }

  folder(name: FolderName): string
  /** Only before ready. Creates nothing. */
  setUserDataFolder(folder: string): void

  /** False when another process with the same user-data folder runs already; that one gets the event. */
  requestSingleInstance(): boolean
  onSecondInstance(listener: () => void): Unsubscribe

  /** Rejects when no window can be shown; the `code` of the error is a `StartFailure` where the reason is known. */
  whenReady(): Promise<void>
  /**
   * Asks for a quit, in strict order: `onQuitRequested` (a listener may hold it: everything goes on running),
   * then every window's close, then `onQuitting` (windows are gone, synchronous work only), then `onQuit`.
   * A code other than 0 tells whoever started the application that it failed.
   */
  quit(exitCode?: number): void
  /** Gives up a quit that a listener has held, and whatever was to follow it. */
  stay(): void
  /** Marks a new start for after the exit; follow it by `quit`. Not when the system has asked for an end meanwhile. */
  relaunch(): void
  onQuitRequested(listener: (event: CancellableEvent) => void): Unsubscribe
  onQuitting(listener: () => void): Unsubscribe
  onQuit(listener: (exitCode: number) => void): Unsubscribe
  /** With a listener here the process stays alive without windows; without one it quits. */
  onLastWindowClosed(listener: () => void): Unsubscribe
  /**
   * What shows the windows has ended by itself, and all of them are closed. The listener decides what follows and ends
   * with `quit`; without one the application quits as failed.
   */
  onWindowsLost(listener: (loss: WindowsLoss) => void): Unsubscribe
  onReactivated(listener: () => void): Unsubscribe
  onWindowFocused(listener: (window: AppWindow) => void): Unsubscribe

  hasLoginItem(): boolean
  setLoginItem(openAtLogin: boolean): void
  /** The user's languages, most wanted first; may be empty. */
  preferredLanguages(): string[]
  locale(): string
  /** Kept for systems that group windows by it; without effect elsewhere. */
  setUserModelId(id: string): void
  /** The dock of macOS; null elsewhere. */
  readonly dock: { show(): void; setIcon(path: string): void; setMenu(items: MenuItem[]): void } | null
}

// ---------------------------------------------------------------------------------------------------------
// Windows and their pages

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

/** Its corners are round where it has a radius. */
export interface RoundedRectangle extends Rectangle {
  radius?: { top: number; bottom: number }
}

export interface Size {
  width: number
  height: number
}

export interface WindowOptions {
  title?: string
  x?: number
  y?: number
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** The size is that of the page, without the frame. */
  useContentSize?: boolean
  show?: boolean
  center?: boolean
  /**
   * Without a frame a window that is always on top is an overlay: above all others, and focused only when `focus` says so.
   * One that isn't lies among the others, and takes views.
   */
  frame?: boolean
  transparent?: boolean
  hasShadow?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullscreenable?: boolean
  focusable?: boolean
  skipTaskbar?: boolean
  alwaysOnTop?: boolean
  acceptFirstMouse?: boolean
  backgroundColor?: string
  icon?: string
  parent?: AppWindow
  modal?: boolean
  /** Hidden when the page has a title bar of its own: what it marks as `app-region: drag` moves the window. */
  titleBarStyle?: 'default' | 'hidden' | 'hiddenInset'
  /** Wishes that only some systems know: kept, and carried out where they mean something. */
  type?: 'panel'
  thickFrame?: boolean
  titleBarOverlay?: boolean | TitleBarOverlay
  trafficLightPosition?: { x: number; y: number }
  backgroundMaterial?: string
  page: PageOptions
}

export interface TitleBarOverlay {
  color?: string
  symbolColor?: string
  height?: number
}

export interface PageOptions {
  /** Name of a script in the bridge folder of the build, run in its own world before the page's first script. */
  bridge?: string
  backgroundThrottling?: boolean
  /** The language, such as "en", in which a page of the web is asked for; else that of the browser. */
  language?: string
  /** What its sites remember lies there; without one they share what the application's own pages use. */
  profile?: Profile
  userAgent?: string
}

export interface Windows {
  create(options: WindowOptions): AppWindow
  all(): AppWindow[]
  fromPage(page: Page): AppWindow | null
}

export interface AppWindow {
  readonly id: number
  readonly page: Page

  /** Rejects when the page can't be loaded or the window is gone. */
  loadUrl(url: string): Promise<void>

  show(): void
  /** Shows the window and leaves the focus where it is. */
  showInactive(): void
  hide(): void
  focus(): void
  restore(): void
  minimize(): void
  unmaximize(): void
  leaveFullScreen(): void
  /** Of the pages that stand in it, its own one gets the keys. */
  focusPage(): void
  moveToTop(): void
  moveToBottom(): void
  center(): void
  /** Asks the window to close: its close event may be refused. */
  close(): void
  /** Closes without asking. */
  destroy(): void

  isDestroyed(): boolean
  isVisible(): boolean
  isFocused(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isFullScreen(): boolean
  isAlwaysOnTop(): boolean

  bounds(): Rectangle
  setBounds(bounds: Partial<Rectangle>): void
  contentSize(): Size
  setContentSize(size: Size): void
  setMinimumSize(size: Size): void
  setResizable(resizable: boolean): void
  setAlwaysOnTop(onTop: boolean, level?: 'normal' | 'screen-saver'): void
  setVisibleOnAllWorkspaces(visible: boolean, options?: { visibleOnFullScreen?: boolean }): void
  setExcludedFromWindowsMenu(excluded: boolean): void
  setSkipTaskbar(skip: boolean): void
  setFocusable(focusable: boolean): void
  /**
   * Clicks go through to what lies below. With `forwardMoves` the page still sees the pointer move, where the
   * system can do that.
   */
  setIgnoreMouse(ignore: boolean, options?: { forwardMoves?: boolean }): void
  /** The parts of a transparent window that show something, in page pixels; null for all of it. */
  setShape(boxes: RoundedRectangle[] | null): void
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  /** The system's own handle of the window, for native add-ons. */
  nativeHandle(): Uint8Array
  /**
   * Puts another page above the window's own one and above the views that it has. It ends with the window. Only for
   * windows without a frame that aren't overlays.
   */
  addView(options: ViewOptions): View

  /** Once, when the page has painted something, or has nothing to paint. */
  onReadyToShow(listener: () => void): Unsubscribe
  onClose(listener: (event: CancellableEvent) => void): Unsubscribe
  /** Exactly once, however the window went. */
  onClosed(listener: () => void): Unsubscribe
  onFocus(listener: () => void): Unsubscribe
  onBlur(listener: () => void): Unsubscribe
  /**
   * Of an overlay that has taken the focus: the user turns to something else, by a press beside it or by the keyboard, or
   * another window opens. Where the focus follows the mouse, the overlay loses it to windows on the pointer's way: that
   * isn't meant.
   */
  onDismissed(listener: () => void): Unsubscribe
  /** Of an overlay: the desktop shows clear windows now, but only those that are made from now on. */
  onOutdated(listener: () => void): Unsubscribe
}

export interface ViewOptions {
  /** Within the window, in page pixels. */
  bounds: Rectangle
  show?: boolean
  /** Seen while the page has no picture, such as "#FFFFFF". Without one, or with a clear one, what lies below is seen. */
  backgroundColor?: string
  /** False for one that takes clicks, and leaves the keys where they are. */
  focusable?: boolean
  page: PageOptions
}

/** A page that lives in a part of a window. */
export interface View {
  readonly page: WebPage
  bounds(): Rectangle
  setBounds(bounds: Rectangle): void
  /** Where it really is on the screen, as the system has it; null while it is hidden or not there yet. */
  screenBounds(): Rectangle | null
  show(): void
  hide(): void
  moveToTop(): void
  setBackgroundColor(color: string): void
  setCornerRadius(pixels: number): void
  /** The parts that are there: clicks beside them reach what lies below. Null for all of it. */
  setShape(boxes: RoundedRectangle[] | null): void
  close(): void
}

export type PageGoneReason =
  'crashed' | 'oom' | 'killed' | 'launch-failed' | 'clean-exit' | 'abnormal-exit' | 'integrity-failure'

export interface KeyInput {
  type: 'keyDown' | 'keyUp'
  /** Letters are Latin ones, whatever the layout. */
  key: string
  /** The physical key, such as "KeyR". */
  code: string
  meta: boolean
  control: boolean
  alt: boolean
  shift: boolean
  /** The user is writing: there keys such as Control with an arrow move through the text. */
  isInText: boolean
}

/** One page for the whole life of its window: a stable identity through reloads and crashes. */
export interface Page {
  readonly id: number
  /** Values cross as a structured clone: absent members stay absent, bytes stay bytes, order is kept. */
  send(channel: string, ...args: unknown[]): void
  url(): string
  isDestroyed(): boolean
  isCrashed(): boolean
  isLoading(): boolean
  reload(): void
  insertStyleSheet(css: string): Promise<void>
  /** Settles when what the page was sent before can be seen; in a hidden window not before it is shown. */
  drawn(): Promise<void>
  /** Whether text that is typed or pasted now lands in a field. */
  takesText(): Promise<boolean>
  toggleDeveloperTools(): void
  /**
   * Shows a document that has no address, and settles when its pictures are there. From then on no script of the page
   * runs.
   */
  setContent(html: string): Promise<void>
  /** Backgrounds are printed; the page's style sheet gives the paper size. */
  printToPdf(): Promise<Uint8Array>

  /** Before the page's first request reaches the application. */
  onLoadStarted(listener: () => void): Unsubscribe
  onLoadFinished(listener: () => void): Unsubscribe
  /** Code -3 means that the load was cancelled. */
  onLoadFailed(
    listener: (failure: { code: number; description: string; url: string; isMainFrame: boolean }) => void,
  ): Unsubscribe
  onGone(listener: (details: { reason: PageGoneReason; exitCode: number }) => void): Unsubscribe
  onUnresponsive(listener: () => void): Unsubscribe
  onConsoleMessage(
    listener: (message: {
      level: 'debug' | 'info' | 'warning' | 'error'
      text: string
      line: number
      source: string
    }) => void,
  ): Unsubscribe
  /**
   * Keys pressed together with Control, Alt or the command key. A prevented one doesn't reach the page. Listen
   * before the first load.
   */
  onKey(listener: (event: CancellableEvent, input: KeyInput) => void): Unsubscribe
  /** A page-initiated move of the main frame, or a redirect; not the shell's own loads nor hash changes. */
  onNavigation(listener: (event: CancellableEvent, url: string) => void): Unsubscribe
  /** The user wants another window there. None is opened: the listener may hand the address on. */
  onWindowWanted(listener: (url: string) => void): Unsubscribe
}

/** A page of the outside web, with which its user does what they like. */
export interface WebPage extends Page {
  /** Rejects when the page can't be loaded or is gone. */
  loadUrl(url: string): Promise<void>
  title(): string
  canGoBack(): boolean
  canGoForward(): boolean
  goBack(): void
  goForward(): void
  /** Of the pages in its window it is the one that gets the keys. Whoever works in another window goes on there. */
  focus(): void
  /** What its menu does with the selection and the field that has the focus. Resolves when the page has done it. */
  edit(command: EditCommand): Promise<void>
  /**
   * Runs in the page's own world and settles with the script's value. The page may do nothing then that takes a click of its
   * user, such as to play sound.
   */
  run(script: string): Promise<unknown>
  /** What it shows now, as a JPEG picture; quality from 0 to 100. */
  capture(quality: number): Promise<Uint8Array>

  /** Everything from the first request to the last picture; a page may go on loading after its document is done. */
  onLoadingChanged(listener: (isLoading: boolean) => void): Unsubscribe
  /** The main frame is on its way to another address, or only to another place of the same document. */
  onNavigationStarted(
    listener: (to: { url: string; isRedirect: boolean; isSameDocument: boolean }) => void,
  ): Unsubscribe
  /** It has arrived there. */
  onNavigated(listener: (to: { url: string; isSameDocument: boolean }) => void): Unsubscribe
  onDocumentReady(listener: () => void): Unsubscribe
  onTitleChanged(listener: (title: string) => void): Unsubscribe
  /** It answers again. */
  onResponsive(listener: () => void): Unsubscribe
  onFocus(listener: () => void): Unsubscribe
  /** Instead of the browser's own menu, which never shows in a view. */
  onMenuWanted(listener: (target: MenuTarget) => void): Unsubscribe
  /**
   * Its user has clicked, and it goes on working with a window of its own, such as one to sign in. That stands above the
   * page and goes with it. Only pages with a profile have such windows.
   */
  onPopUp(listener: (popUp: AppWindow) => void): Unsubscribe
  /** A file has come from there, and lies at this path. */
  onDownloaded(listener: (file: string) => void): Unsubscribe
  /** Not by the application: an advert can close the page around it once its user has clicked there. */
  onClosed(listener: () => void): Unsubscribe
}

export type EditCommand = 'cut' | 'copy' | 'paste' | 'selectAll'

export interface MenuTarget {
  /** On the display. */
  point: { x: number; y: number }
  selectionText: string
  linkUrl: string
  isEditable: boolean
}

// ---------------------------------------------------------------------------------------------------------
// What web sites remember

export interface Profiles {
  /** The same one for the same name, also after a new start. Names have small letters, digits and "_". */
  open(name: string): Profile
}

/**
 * Cookies, storage and sign-ins of some pages, apart from those of all others. Its sites get nothing for which a browser
 * asks its user: no camera, microphone, place or notifications.
 */
export interface Profile {
  readonly name: string
  /** Asked before each request of its pages and of all frames in them. Null lets everything through again. */
  filterRequests(filter: RequestFilter | null): void
  /** For all documents of all frames from now on, in those that are open too. */
  addFrameScript(script: FrameScript): Unsubscribe
  /** Forgets everything; open pages notice it with their next request. */
  clear(): Promise<void>
}

export interface WebRequest {
  url: string
  type: 'document' | 'frame' | 'script' | 'style' | 'image' | 'font' | 'media' | 'fetch' | 'ping' | 'other'
  /** The document that asks for it; for a document the one that it replaces. */
  documentUrl: string
}

export interface RequestFilter {
  /** An answer in its place: `blocked`, or an address that is loaded instead. Null lets it through. */
  decide(request: WebRequest): { outcome: 'blocked' } | { outcome: 'redirected'; url: string } | null
  /** Directives that a document has to follow beside its own. Null adds none. */
  contentSecurityPolicy?(request: WebRequest): string | null
}

/** Runs in a world of its own before the document's first script, and may ask the application by `askShell(message)`. */
export interface FrameScript {
  /** Its name in the bridge folder of the build. */
  bridge: string
  /** Messages and answers are plain JSON. */
  answer(message: unknown, frame: { url: string; isMainFrame: boolean }): unknown
}

// ---------------------------------------------------------------------------------------------------------
// Messages from pages

export interface Messages {
  /** One handler a channel. What it throws rejects the page's call with the error's message in it. */
  handle(channel: string, handler: (sender: Page, ...args: unknown[]) => unknown): Unsubscribe
  /** One-way messages. */
  on(channel: string, listener: (sender: Page, ...args: unknown[]) => void): Unsubscribe
  /** The page waits, blocked, until the handler has answered; everything else goes on. */
  handleSync(channel: string, handler: (sender: Page, ...args: unknown[]) => unknown): Unsubscribe
}

// ---------------------------------------------------------------------------------------------------------
// Addresses that the application answers itself

export interface SchemeRequest {
  /** As the page wrote it: the letter case after "://" is kept. */
  url: string
  method: string
  headers: Headers
}

export interface UrlSchemes {
  /** Only before ready. */
  register(scheme: string): void
  /**
   * Answers the scheme's requests. `fileResponse` of the shell gives a file with its content type and byte
   * ranges, so that a player can seek.
   */
  handle(scheme: string, handler: (request: SchemeRequest) => Response | Promise<Response>): Unsubscribe
  fileResponse(request: SchemeRequest, file: string, contentType?: string): Promise<Response>
}

// ---------------------------------------------------------------------------------------------------------
// Menus, tray, dialogs, shortcuts

export type MenuRole =
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'togglefullscreen'
  | 'windowMenu'

export interface MenuItem {
  id?: string
  label?: string
  role?: MenuRole
  type?: 'normal' | 'separator' | 'submenu'
  /** Shown beside the label; the shortcut is not registered. */
  accelerator?: string
  enabled?: boolean
  submenu?: MenuItem[]
  click?: (focusedWindow: AppWindow | null) => void
}

export interface Menus {
  setApplicationMenu(items: MenuItem[] | null): void
  applicationMenu(): MenuItem[] | null
  createTray(options: { icon: string; template?: boolean; tooltip?: string }): Tray
  /** Shows a flat menu above the window at a point of the display; one at a time. Escape and a click beside it close it. */
  popUp(items: MenuItem[], window: AppWindow, point: { x: number; y: number }): void
  /** The first menu above this window is going to open as fast as later ones. */
  preparePopUp(window: AppWindow): void
}

export interface Tray {
  setTooltip(text: string): void
  setMenu(items: MenuItem[]): void
  /** The items as they stand, also where the desktop has no place to show them. */
  menu(): MenuItem[]
  onClick(listener: () => void): Unsubscribe
  destroy(): void
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface Dialogs {
  open(
    options: {
      title?: string
      filters?: FileFilter[]
      multiple?: boolean
      folder?: boolean
      mayCreateFolder?: boolean
    },
    parent?: AppWindow | null,
  ): Promise<{ canceled: boolean; filePaths: string[] }>
  save(
    options: { title?: string; defaultPath?: string; filters?: FileFilter[] },
    parent?: AppWindow | null,
  ): Promise<{ canceled: boolean; filePath?: string }>
  message(
    options: {
      type?: 'none' | 'info' | 'warning' | 'error' | 'question'
      buttons: string[]
      defaultId?: number
      cancelId?: number
      title?: string
      message: string
      detail?: string
      /** Closes the dialog, which counts as its cancel button. */
      signal?: AbortSignal
    },
    parent?: AppWindow | null,
  ): Promise<number>
  /** Asks for a line of text; null when the user gives none. */
  prompt(
    options: {
      title?: string
      message: string
      /** Stands in the field already. */
      text?: string
      /** Closes the dialog. */
      signal?: AbortSignal
    },
    parent?: AppWindow | null,
  ): Promise<string | null>
  /** Usable before ready; answers once the user has pressed the button. */
  error(title: string, text: string, button: string): Promise<void>
}

export interface GlobalShortcuts {
  /**
   * False when the keyboard can't send the keys or they are registered already. That another program holds them
   * shows only a moment later: then it is logged, and they stay free to be registered again.
   */
  register(accelerator: string, callback: () => void): boolean
  unregister(accelerator: string): void
  unregisterAll(): void
}

// ---------------------------------------------------------------------------------------------------------
// The machine

export interface Display {
  id: number
  bounds: Rectangle
  workArea: Rectangle
  scaleFactor: number
}

export interface Screen {
  cursorPoint(): { x: number; y: number }
  displays(): Display[]
  displayNearest(point: { x: number; y: number }): Display
  onDisplaysChanged(listener: () => void): Unsubscribe
  /** True when the desktop draws in another scale than at the start. Windows keep the old one until a new start. */
  isScaleOutdated(): boolean
  /** Called once the desktop has settled on another scale, as after a laptop was docked. */
  onScaleOutdated(listener: () => void): Unsubscribe
}

export type PowerEvent = 'resume' | 'suspend' | 'lock-screen' | 'unlock-screen'

export interface Power {
  on(event: PowerEvent, listener: () => void): Unsubscribe
  /** Nobody at the computer sees the user's windows: the screen is locked, or shows the session of somebody else. */
  isScreenLocked(): boolean
  /** Keeps the machine from suspending the application; answers an id for `stop`. */
  startBlocker(): number
  isBlockerStarted(id: number): boolean
  stopBlocker(id: number): void
  /** Has the desktop ask its user before it ends the session, and tell them why. Not every desktop does. */
  holdSession(reason: string): Unsubscribe
}

export interface Theme {
  source(): 'system' | 'light' | 'dark'
  /** Every page's `prefers-color-scheme` follows at once. */
  setSource(source: 'system' | 'light' | 'dark'): void
  isDark(): boolean
  onChanged(listener: () => void): Unsubscribe
}

export interface Network {
  isOnline(): boolean
}

export interface Permissions {
  microphone(): 'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown'
  requestMicrophone(): Promise<boolean>
  isTrustedForAccessibility(prompt: boolean): boolean
  /** What its user lacks on a desktop where no program can hear keys and type in all applications; null on others. */
  missingForAccessibility(): 'newer-gnome' | 'other-desktop' | null
  /** What a desktop that asks its user about that shows them, in its order. */
  questionsForAccessibility(): DesktopQuestion[]
  /** Then a modifier key looks as if it were pressed alone whenever somebody types with it. */
  hidesTyping(): boolean
  /** The user's input methods consume these hotkeys before Nuvra gets them. */
  hotkeysOfInputMethods(): string[]
  /** Called when the user has added or removed an input method. */
  onInputMethodsChanged(listener: () => void): Unsubscribe
}

/** By what it asks for: that keys work everywhere, or that text can be typed, as GNOME and as KDE ask about it. */
export type DesktopQuestion = 'add-shortcuts' | 'remote-desktop' | 'control-input'

/** Every format that lies on the clipboard, by its system name, to be put back as it was. */
export type ClipboardContents = Map<string, Uint8Array>

export interface Clipboard {
  /** Their system names. */
  formats(): Promise<string[]>
  readText(): Promise<string>
  writeText(text: string): Promise<void>
  readHtml(): Promise<string>
  write(content: { text?: string; html?: string; png?: Uint8Array }): Promise<void>
  readPng(): Promise<Uint8Array | null>
  readAll(): Promise<ClipboardContents>
  writeAll(contents: ClipboardContents): Promise<void>
  /** Keeps what was copied in a process that is about to end, or in one of its children. */
  takeOver(pid: number): Promise<void>
}

// ---------------------------------------------------------------------------------------------------------
// Drags into other applications

export interface Drags {
  /**
   * Follows the user, who pulls something out of the window with the left button down. Settles when they let go; null
   * when they have given up, or are back above that window.
   */
  startDrag(window: AppWindow, content: DraggedContent): Promise<Drop | null>
}

export interface DraggedContent {
  text: string
  /** The same text with its formatting; may be empty. */
  html: string
  /** Their paths. */
  files: string[]
  /** The parts of the window that show it, in page pixels: their picture follows the pointer. */
  picture: RoundedRectangle[]
  /** Asked where text is refused: whether the files may be dropped there without it. */
  mayDropFilesAlone(point: DropPoint): Promise<boolean>
}

/** In pixels of the display. */
export interface DropPoint {
  x: number
  y: number
}

export interface Drop {
  point: DropPoint
  /** The application there may take its time. */
  reception: Promise<DropReception>
}

/**
 * `to-be-pasted`: it could take the text, but hasn't. Old applications know nothing of drops; and what has text as well
 * as files is never dropped where text is wanted, since editors would open the files.
 */
export type DropReception = 'taken' | 'to-be-pasted' | 'refused'

/** Seals short texts so that only this user on this machine can read them. */
export interface Vault {
  /** May throw: counts as no. */
  isAvailable(): boolean
  seal(text: string): Uint8Array
  /** Throws on foreign data. */
  open(sealed: Uint8Array): string
}

export interface Images {
  /** Null when the data is no picture. */
  fromDataUrl(dataUrl: string): { size: Size; toPng(): Uint8Array } | null
  /** What the system shows for a file or an application, as a PNG of this width and height; null where it has nothing. */
  iconOfFile(path: string, edge: number): Promise<Uint8Array | null>
}

export interface Outside {
  /** Opens an address in the program that the user has for it; rejects when there is none. */
  openUrl(url: string): Promise<void>
  /** Opens web addresses side by side in the user's browser, in their order. Answers for each whether it was opened. */
  openUrls(urls: string[]): Promise<PromiseSettledResult<void>[]>
  /** Opens a file with its program; answers the error's text, empty when all went well. */
  openFile(path: string): Promise<string>
}

// ---------------------------------------------------------------------------------------------------------
// Newer versions of the application

export interface Updates {
  /**
   * The newest version on offer; null when the running one is as new, or when there is none for this system. Rejects with
   * an `UpdateRefusal` as `code` when it can't run here. One that has failed here before gets another chance when the user
   * has asked for it.
   */
  check(options?: { isAskedFor?: boolean }): Promise<Update | null>
  /** Quits and starts the version that lies ready. Rejects when it is gone; then nothing has happened. */
  install(): Promise<void>
  /**
   * The system has installed another version over the running one, or removed it: then the version is null. Whatever that
   * hasn't loaded yet is gone or doesn't fit: it should start anew soon, or end.
   */
  onReplaced(listener: (version: string | null) => void): Unsubscribe

  /** Until `passTrial` a new version may have the one before it at its back, which takes over when it quits as failed. */
  isOnTrial(): boolean
  /** The windows are there. Gives the newer version that could not run and in whose place this one does, once. */
  passTrial(): string | null
}

export interface Update {
  readonly version: string
  /**
   * Settles when the version can be started; every start of the application does so from then on. One that was
   * downloaded before is there at once. A package that can't be trusted rejects with an `UpdateRefusal` as `code`.
   */
  download(options: {
    signal: AbortSignal
    /** Told of each piece that arrives; 0 when the size is unknown, 100 when nothing more has to come. */
    onProgress(percent: number): void
  }): Promise<void>
}

/**
 * The package isn't what the feed announced, or the feed isn't the maker's; the system is too old for it, or it has been
 * started here in vain.
 */
export type UpdateRefusal = 'damaged' | 'unsigned' | 'too-new' | 'failed-before'
