// An in-memory desktop shell for tests of code that uses the desktop contract. Calls take effect at once or
// do nothing, and the test plays the user and the system by emitting events.
import { EventEmitter } from 'node:events'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type {
  Application,
  Desktop,
  Display,
  Drags,
  MenuItem,
  Menus,
  Messages,
  Page,
  Rectangle,
  Screen,
  Theme,
  Tray,
  Unsubscribe,
} from '#desktop/contract'
import { installDesktop } from '../desktop'
import { createMainProcessState, mainState } from '../state'
import { Emitter } from './emitter'
import { FakeProfiles } from './fake-profiles'
import { FakeWindows } from './fake-windows'

export type FakeDesktop = ReturnType<typeof createFakeDesktop>

/** Installs a fake desktop, and resets the state of the main process. */
export function installFakeDesktop(): FakeDesktop {
  const desktop = createFakeDesktop()
  installDesktop(desktop)
  Object.assign(mainState, createMainProcessState())
  return desktop
}

export function createFakeDesktop() {
  const power = new EventEmitter()
  const opened: string[] = []
  const answers = { message: 0, open: [] as string[], save: undefined as string | undefined }
  const shortcuts = new Map<string, () => void>()
  const clipboard = { text: '', html: '', png: null as Uint8Array | null }
  return {
    app: new FakeApplication(),
    windows: new FakeWindows(),
    profiles: new FakeProfiles(),
    messages: new FakeMessages(),
    menus: new FakeMenus(),
    screen: new FakeScreen(),
    theme: new FakeTheme(),
    schemes: {
      register() {},
      handle: () => () => {},
      fileResponse: async () => new Response(),
    },
    /** What the user answers in dialogs. */
    answers,
    dialogs: {
      open: async () => ({ canceled: !answers.open.length, filePaths: answers.open }),
      save: async () => ({ canceled: !answers.save, filePath: answers.save }),
      message: async () => answers.message,
      prompt: async () => null,
      async error() {},
    },
    registeredShortcuts: shortcuts,
    shortcuts: {
      register: (accelerator: string, callback: () => void) => Boolean(shortcuts.set(accelerator, callback)),
      unregister: (accelerator: string) => void shortcuts.delete(accelerator),
      unregisterAll: () => shortcuts.clear(),
    },
    powerEvents: power,
    power: {
      on(event, listener) {
        power.on(event, listener)
        return () => power.off(event, listener)
      },
      isScreenLocked: (): boolean => false,
      startBlocker: () => 1,
      isBlockerStarted: () => true,
      stopBlocker() {},
      holdSession: () => () => {},
    },
    network: { isOnline: () => true },
    permissions: {
      microphone: () => 'granted',
      requestMicrophone: async () => true,
      isTrustedForAccessibility: (): boolean => true,
      missingForAccessibility: (): 'newer-gnome' | 'other-desktop' | null => null,
      questionsForAccessibility: () => ['add-shortcuts', 'remote-desktop'],
      hidesTyping: (): boolean => false,
      hotkeysOfInputMethods: () => [],
      onInputMethodsChanged: () => () => {},
    },
    clipboard: {
      formats: async (): Promise<string[]> => [],
      readText: async () => clipboard.text,
      readHtml: async () => clipboard.html,
      readPng: async () => clipboard.png,
      async writeText(text: string) {
        Object.assign(clipboard, { text, html: '', png: null })
      },
      async write({ text = '', html = '', png = null }) {
        Object.assign(clipboard, { text, html, png })
      },
      readAll: async () => new Map(),
      async writeAll() {},
      async takeOver() {},
    },
    drags: null as Drags | null,
    vault: {
      isAvailable: () => true,
      seal: (text: string) => Buffer.from(text).reverse(),
      open: (sealed: Uint8Array) => Buffer.from(sealed).reverse().toString(),
    },
    images: {
      fromDataUrl: () => null,
      iconOfFile: async (_file: string): Promise<Uint8Array | null> => null,
    },
    /** Addresses and files that were opened in other programs. */
    opened,
    outside: {
      openUrl: async (url: string) => void opened.push(url),
      openUrls(urls: string[]) {
        return Promise.allSettled(urls.map(url => this.openUrl(url)))
      },
      async openFile(file: string) {
        opened.push(file)
        return ''
      },
    },
    updates: {
      check: async () => null,
      async install() {},
      onReplaced: () => () => {},
      isOnTrial: (): boolean => false,
      passTrial: (): string | null => null,
    },
  } satisfies Desktop & Record<string, unknown>
}

export class FakeApplication extends Emitter implements Application {
  isPackaged = true
  name = 'Nuvra'
  version = '1.0.0'
  executable = { path: process.execPath, args: [] }
  dock = null
  languages = ['en-GB']
  folders = path.join(tmpdir(), 'nuvra-fake-desktop')
  quits = 0
  exitCode = 0
  relaunches = 0

  folder: Application['folder'] = name => path.join(this.folders, name)
  setUserDataFolder(): void {}
  requestSingleInstance = () => true
  async whenReady(): Promise<void> {}
  quit(exitCode = 0): void {
    this.exitCode ||= exitCode
    this.quits += 1
  }
  stay(): void {}
  relaunch(): void {
    this.relaunches += 1
  }
  hasLoginItem = () => false
  setLoginItem(): void {}
  preferredLanguages = () => this.languages
  locale = () => this.languages[0] ?? ''
  setUserModelId(): void {}

  onSecondInstance: Application['onSecondInstance'] = this.heard('secondInstance')
  onQuitRequested: Application['onQuitRequested'] = this.heard('quitRequested')
  onQuitting: Application['onQuitting'] = this.heard('quitting')
  onQuit: Application['onQuit'] = this.heard('quit')
  onLastWindowClosed: Application['onLastWindowClosed'] = this.heard('lastWindowClosed')
  onWindowsLost: Application['onWindowsLost'] = this.heard('windowsLost')
  onReactivated: Application['onReactivated'] = this.heard('reactivated')
  onWindowFocused: Application['onWindowFocused'] = this.heard('windowFocused')
}

type Handler = (sender: Page, ...args: unknown[]) => unknown

export class FakeMessages implements Messages {
  readonly #handlers = new Map<string, Handler>()

  /** Sends a request as a page would, and returns the answer that the page would get. */
  async ask(channel: string, sender: Page, ...args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(sender, ...args)
  }
  handle = (channel: string, handler: Handler): Unsubscribe => {
    if (this.#handlers.has(channel)) throw new Error(`'${channel}' has a handler already`)
    this.#handlers.set(channel, handler)
    return () => this.#handlers.delete(channel)
  }
  on = this.handle
  handleSync = this.handle
}

export class FakeTray extends Emitter implements Tray {
  items: MenuItem[] = []
  menu = () => this.items
  setMenu(items: MenuItem[]): void {
    this.items = items
  }
  setTooltip(): void {}
  destroy(): void {}
  onClick: Tray['onClick'] = this.heard('click')
}

export class FakeMenus implements Menus {
  readonly tray = new FakeTray()
  items: MenuItem[] | null = []
  applicationMenu = () => this.items
  setApplicationMenu(items: MenuItem[] | null): void {
    this.items = items
  }
  createTray = () => this.tray
  /** The menu that was opened last. */
  popped: MenuItem[] = []
  popUp = (items: MenuItem[]) => {
    this.popped = items
  }
  preparePopUp() {}
}

export class FakeScreen extends Emitter implements Screen {
  pointer = { x: 0, y: 0 }
  all: Display[] = [fakeDisplay(1, { x: 0, y: 0, width: 1920, height: 1080 })]
  cursorPoint = () => this.pointer
  displays = () => this.all
  displayNearest({ x, y }: { x: number; y: number }): Display {
    const holds = ({ bounds }: Display) =>
      x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height
    return this.all.find(holds) ?? this.all[0]!
  }
  onDisplaysChanged: Screen['onDisplaysChanged'] = this.heard('displaysChanged')
  hasOutdatedScale = false
  isScaleOutdated = () => this.hasOutdatedScale
  onScaleOutdated: Screen['onScaleOutdated'] = this.heard('scaleOutdated')
}

export function fakeDisplay(id: number, bounds: Rectangle): Display {
  return { id, bounds, workArea: bounds, scaleFactor: 1 }
}

class FakeTheme extends Emitter implements Theme {
  systemIsDark = false
  #source: ReturnType<Theme['source']> = 'system'
  source = () => this.#source
  setSource(source: ReturnType<Theme['source']>): void {
    this.#source = source
    this.emit('changed')
  }
  isDark = () => (this.#source === 'system' ? this.systemIsDark : this.#source === 'dark')
  onChanged: Theme['onChanged'] = this.heard('changed')
}
