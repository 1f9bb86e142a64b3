import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { type Browser, connect, type Page } from 'puppeteer-core'
import type { BridgeApi } from '#shared/desktop-api'
import { withSetupCompleted } from '#shared/settings/needs-setup'
import { defaultSettings } from '#shared/settings/schema'
import type { VirtualDesktop } from './virtual-desktop'
import { LONGEST_WAIT_MS, waitUntil } from './wait-until'

declare global {
  /** The bridge, as code that runs in a page finds it. */
  var nuv: BridgeApi
}

const root = path.resolve(import.meta.dirname, '../..')
const NOBODYS_PORT = '2'

export interface ApplicationOptions {
  /** What the user starts; without it that is what was built last. */
  program?: string[]
  /** Its data lies here; start another application on it to see what the first one left. */
  userData?: string
  /** The development build: with developer tools, and with a log in `output`. */
  isDevelopment?: boolean
  environment?: NodeJS.ProcessEnv
  /** Meets the setup that comes before the first dictation; everybody else has it behind them. */
  isNewUser?: boolean
}

/**
 * The whole application, as a user starts it, on a virtual desktop.
 *
 *     const application = await RunningApplication.start(desktop)
 *     const page = await application.page()
 *     const { settings } = await page.evaluate(() => nuv.getSnapshot())
 *     await application.quit()
 */
export class RunningApplication {
  readonly userData: string
  /** What it has written to its console. */
  output = ''
  readonly #process: ChildProcess
  readonly #exited: Promise<unknown[]>
  readonly #browser: Browser

  private constructor(application: Started, browser: Browser) {
    this.userData = application.userData
    this.#process = application.process
    this.#exited = once(application.process, 'exit')
    this.#browser = browser
    for (const stream of [this.#process.stdout, this.#process.stderr]) {
      stream?.on('data', chunk => (this.output += chunk))
    }
  }

  /** Settles when the main window is on the screen. */
  static async start(desktop: VirtualDesktop, options: ApplicationOptions = {}): Promise<RunningApplication> {
    const { userData, process } = launchApplication(desktop, options)
    const browser = await connectToBrowser(browserFolder(userData))
    await mainWindowIsShown(desktop, browser)
    return new RunningApplication({ userData, process }, browser)
  }

  /** The page of a window, by its route; without one that of the main window. */
  page(route = ''): Promise<Page> {
    return waitUntil(`there is a page at "${route}"`, async () => {
      for (const page of await this.#browser.pages()) {
        const url = new URL(page.url())
        if (url.host !== 'nuv.localhost' || url.hash.replace(/^#\/?/, '') !== route) continue
        if (!(await page.evaluate(() => 'nuv' in globalThis && document.readyState === 'complete'))) continue
        page.setDefaultTimeout(LONGEST_WAIT_MS)
        return page
      }
      return null
    })
  }

  /**
   * Settles when the main window has grown for the user who signed in. It leaves the screen for that, and comes back with
   * the focus: whoever goes on elsewhere before loses the keys to it.
   */
  async hasGrown(): Promise<void> {
    const page = await this.page()
    await waitUntil('the main window is back', () =>
      page.evaluate(() => document.hasFocus() && innerWidth > 1000),
    )
  }

  get pid(): number {
    return this.#process.pid!
  }

  /** Quits as the system asks it to. Rejects when it ends with an error. */
  async quit(): Promise<void> {
    await this.#browser.disconnect()
    this.#process.kill('SIGTERM')
    await this.exited()
  }

  /** Ends it without a chance to put anything in order. */
  async crash(): Promise<void> {
    await this.#browser.disconnect()
    this.#process.kill('SIGKILL')
    await this.#exited
    // Its browser still answers for a moment: the next start must not take it for its own.
    rmSync(portFile(browserFolder(this.userData)), { force: true })
  }

  /** Settles when the application has ended. */
  async exited(): Promise<void> {
    const [code, signal] = await this.#exited
    if (code !== 0) throw new Error(`The application ended with ${signal ?? `code ${code}`}:\n${this.output}`)
  }
}

/**
 * The main window comes with the focus, on a busy machine long after its page answers: a window that is opened or used
 * before that would lose the focus again. The page itself can't tell, it takes itself for focused from the beginning.
 */
async function mainWindowIsShown(desktop: VirtualDesktop, browser: Browser): Promise<void> {
  const session = await browser.target().createCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const { id } = processInfo.find(({ type }) => type === 'browser')!
  // Only windows that the window manager knows are on a desktop; the overlays are not.
  const search = [
    'search',
    '--all',
    '--onlyvisible',
    '--desktop',
    '0',
    '--pid',
    String(id),
    '--name',
    '^Nuvra$',
  ]
  await waitUntil('the main window is on the screen', () => desktop.run('xdotool', ...search))
}

export const browserFolder = (userData: string) => path.join(userData, 'browser')

/** The browser says there where it can be reached. */
const portFile = (folder: string) => path.join(folder, 'DevToolsActivePort')

/** To one that runs with this folder, or is about to. */
export function connectToBrowser(folder: string): Promise<Browser> {
  return waitUntil('the browser has started', async () => {
    const [port] = (await readFile(portFile(folder), 'utf8')).split('\n')
    return connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
  })
}

interface Started {
  userData: string
  process: ChildProcess
}

/** Starts the program and leaves it to itself. */
export function launchApplication(
  desktop: VirtualDesktop,
  {
    program = ['node', path.join(root, 'dist/main/index.js')],
    userData = path.join(desktop.folder, 'user-data'),
    isDevelopment = false,
    environment,
    isNewUser = false,
  }: ApplicationOptions = {},
): Started {
  if (!isNewUser) completeSetup(userData)
  const [command = '', ...args] = [...program, ...(isDevelopment ? ['--dev'] : []), '--debugging-port=0']
  const process = desktop.launch(command, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    // Without a back end it must not find that of somebody else, whose port is the usual one.
    env: { NUV_BACKEND_PORT: NOBODYS_PORT, ...environment, NUV_E2E_USER_DATA_DIR: userData },
  })
  return { userData, process }
}

/** As an earlier start has left it. */
function completeSetup(userData: string): void {
  const settingsFile = path.join(userData, 'settings.json')
  if (existsSync(settingsFile)) return
  mkdirSync(userData, { recursive: true })
  writeFileSync(settingsFile, JSON.stringify(withSetupCompleted(defaultSettings(process.platform))))
}
