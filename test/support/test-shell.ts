import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createDesktop } from '../../platform/desktop/chromium'
import type { StandIns } from '../../platform/desktop/chromium/stand-ins'
import type { AppWindow, Desktop, Page, WindowOptions } from '../../platform/desktop/contract'
import type { SystemOptions, SystemServices } from '../../platform/desktop/system'
import { PrivateClipboard, SystemClipboard } from '../../platform/desktop/system/clipboard'
import { SystemDialogs } from '../../platform/desktop/system/dialogs'

const BRIDGE = `{
  const { invoke, send, sendSync, on, publish } = __desktopBridge
  publish('shell', {
    invoke: (channel, ...args) => invoke(channel, args),
    send: (channel, ...args) => send(channel, args),
    ask: (channel, ...args) => sendSync(channel, args),
    on,
  })
}`

const PAGE = `<!doctype html>
<title>Test page</title>
<body style="margin: 0; background: green">
<script>
  shell.on('run', async ({ id, script }) => {
    try {
      shell.send('ran', { id, value: await (0, eval)(script) })
    } catch (error) {
      shell.send('ran', { id, error: error.message })
    }
  })
</script>`

const SCREEN = { x: 0, y: 0, width: 1280, height: 800 }

/**
 * Starts the desktop layer without the application: with a real browser, and small pages that the test
 * controls. Without `display`, its windows are invisible.
 */
export class TestShell {
  readonly desktop: Desktop
  readonly folder: string
  /** Resolves to the exit code with which the application would have ended. */
  readonly exited: Promise<number>
  readonly #runs = new Map<number, (ran: { value?: unknown; error?: string }) => void>()
  #lastRun = 0

  private constructor(folder: string, userData: string, display: string | null, standIns: StandIns) {
    this.folder = folder
    let exit = (_code: number) => {}
    this.exited = new Promise(resolve => {
      exit = resolve
    })
    this.desktop = createDesktop(
      {
        name: 'TestShell',
        version: '1.2.3',
        isPackaged: true,
        updates: { feedUrl: '', publicKey: '' },
        buildFolder: folder,
        display,
        standIns,
        exit,
      },
      ({ popUps }) => systemWithin(userData, display, popUps),
    )
    // Keeps the desktop layer running when a test closes the last window.
    this.desktop.app.onLastWindowClosed(() => {})
    this.desktop.messages.on('ran', (_page, ran) => {
      const { id, ...result } = ran as { id: number; value?: unknown; error?: string }
      this.#runs.get(id)?.(result)
    })
  }

  static async start({
    display = null,
    standIns = {},
    userData,
    beforeReady = (_desktop: Desktop) => {},
  }: {
    display?: string | null
    standIns?: StandIns
    /**
     * Folder for the browser's data. Unlike the default one, it is kept when the shell stops, so the next
     * shell can use it.
     */
    userData?: string
    beforeReady?: (desktop: Desktop) => void
  } = {}): Promise<TestShell> {
    const folder = await mkdtemp(path.join(tmpdir(), 'test-shell-'))
    await mkdir(path.join(folder, 'renderer'))
    await mkdir(path.join(folder, 'bridge'))
    await writeFile(path.join(folder, 'renderer/index.html'), PAGE)
    await writeFile(path.join(folder, 'bridge/test.js'), BRIDGE)
    const shell = new TestShell(folder, userData ?? path.join(folder, 'user-data'), display, standIns)
    beforeReady(shell.desktop)
    await shell.desktop.app.whenReady()
    return shell
  }

  async open(options: Partial<WindowOptions> = {}): Promise<AppWindow> {
    const window = this.desktop.windows.create({
      width: 400,
      height: 300,
      show: false,
      page: { bridge: 'test' },
      ...options,
    })
    await window.loadUrl('http://nuv.localhost/index.html')
    return window
  }

  /** Runs a script in the page's own JavaScript world, and resolves to its value. */
  async run(page: Page, script: string): Promise<unknown> {
    const id = ++this.#lastRun
    const ran = new Promise<{ value?: unknown; error?: string }>(resolve => this.#runs.set(id, resolve))
    page.send('run', { id, script })
    const { value, error } = await ran
    if (error !== undefined) throw new Error(error)
    return value
  }

  async stop(): Promise<void> {
    this.desktop.app.quit()
    await this.exited
    await rm(this.folder, { recursive: true, force: true })
  }
}

/** Creates the system services that windows need, most of them simulated. All others are missing. */
function systemWithin(
  userData: string,
  xDisplay: string | null,
  menus: SystemOptions['popUps'],
): SystemServices {
  const display = { id: 1, bounds: SCREEN, workArea: SCREEN, scaleFactor: 1 }
  return {
    app: {
      folder: () => userData,
      setUserDataFolder() {},
      requestSingleInstance: () => true,
      onSecondInstance: () => () => {},
    },
    screen: { displays: () => [display], cursorPoint: () => ({ x: 0, y: 0 }), displayNearest: () => display },
    menus,
    dialogs: new SystemDialogs(xDisplay),
    clipboard: new SystemClipboard(async () => new PrivateClipboard()),
    power: { on: () => () => {}, isScreenLocked: () => false },
    start: async () => {},
    close: async () => {},
  } as unknown as SystemServices
}
