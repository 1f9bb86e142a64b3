import { type ChildProcess, spawn } from 'node:child_process'
import { accessSync, constants, rmSync } from 'node:fs'
import { connect } from 'node:net'
import path from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import type { StartRefusal } from '../contract'
import { DevToolsConnection } from './devtools-connection'
import { markProfile, prepareSiteProfile, socketFolder } from './profile'

const PROGRAMS = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

const UNUSED_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'GlobalMediaControls',
  'HardwareMediaKeyHandling',
  // It wakes every process of the browser again and again, for reports that nobody gets.
  'EnableHangWatcher',
  // These ask servers of the browser's maker, at every start and on: about the forms of our pages, for the time, and for
  // a search that nobody begins.
  'AimEnabled',
  'AutofillServerCommunication',
  'NetworkTimeServiceQuerying',
  'PreconnectToSearch',
]

/** The browser puts no question of its own above a page. */
const WITHOUT_QUESTIONS = ['--no-first-run', '--no-default-browser-check', '--hide-crash-restore-bubble']

export interface BrowserOptions {
  /** Names the windows for the window manager. */
  name: string
  profileFolder: string
  /** The X display; null runs without one. */
  display: string | null
  /** How many pixels of the display make one of the page. */
  scale: number
  /** Opens this port as well, for tools that look into the pages. */
  debuggingPort?: number
}

/** One running browser. It ends by itself when this process is gone, since the pipe ends with it. */
export class Browser {
  readonly connection: DevToolsConnection
  readonly exited: Promise<{ code: number | null; signal: string | null }>
  readonly #process: ChildProcess
  readonly #profileFolder: string

  private constructor(browser: ChildProcess, profileFolder: string) {
    this.#process = browser
    this.#profileFolder = profileFolder
    const [, , , input, output] = browser.stdio
    this.connection = new DevToolsConnection(input as Writable, output as Readable)
    this.exited = new Promise(resolve => {
      browser.once('exit', (code, signal) => resolve({ code, signal }))
      browser.once('error', () => resolve({ code: null, signal: null }))
    })
  }

  static launch(options: BrowserOptions): Browser {
    const program = findProgram()
    if (!program) {
      const code: StartRefusal = 'no-browser'
      throw Object.assign(new Error(`No browser was found (${PROGRAMS.join(', ')})`), { code })
    }
    const child = spawn(program, browserArguments(options), {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // A group of its own: Ctrl+C in a terminal reaches only the application, which then ends it in order.
      detached: true,
      env: {
        ...process.env,
        ...(options.display ? { DISPLAY: options.display } : {}),
        // Reports of crashes would otherwise lie among those of the user's own browser.
        BREAKPAD_DUMP_LOCATION: path.join(options.profileFolder, 'Crash Reports'),
      },
    })
    if (child.pid) markProfile(options.profileFolder, child.pid)
    return new Browser(child, options.profileFolder)
  }

  /** Rejects when the browser ends instead of answering. */
  async whenStarted(): Promise<void> {
    const ended = this.exited.then(({ code, signal }) => {
      throw new Error(`The browser ended at once (${signal ?? `exit code ${code}`})`)
    })
    await Promise.race([this.connection.browser.send('Browser.getVersion'), ended])
  }

  get pid(): number | undefined {
    return this.#process.pid
  }

  /**
   * Opens a window in a profile of its own. Only a second start of the program can ask for one: we say what it would say
   * to the running browser, which takes a hundredth of the time.
   */
  async openInProfile(name: string, url: string): Promise<void> {
    prepareSiteProfile(this.#profileFolder, name)
    const browser = connect(path.join(socketFolder(this.#profileFolder) ?? '', 'SingletonSocket'))
    const wishes = [...WITHOUT_QUESTIONS, '--test-type', `--profile-directory=${name}`, `--app=${url}`]
    browser.end(['START', '/', 'chromium', ...wishes].join('\0'))
    const answer = await text(browser)
    if (answer !== 'ACK') throw new Error(`The browser opens no window in the profile "${name}" (${answer})`)
  }

  async close(): Promise<void> {
    const socket = socketFolder(this.#profileFolder)
    this.connection.browser.post('Browser.close')
    const deadline = setTimeout(() => this.kill(), 2000)
    await this.exited
    clearTimeout(deadline)
    // Killed on its way out, it has already forgotten the folder that it was about to remove.
    if (socket) rmSync(socket, { recursive: true, force: true })
  }

  kill(): void {
    if (this.#process.exitCode !== null || this.#process.signalCode !== null || !this.#process.pid) return
    try {
      process.kill(-this.#process.pid, 'SIGKILL')
    } catch {
      // It went by itself just now.
    }
  }
}

function findProgram(): string | undefined {
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  return PROGRAMS.flatMap(name => folders.map(folder => path.join(folder, name))).find(isExecutable)
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function browserArguments({ name, profileFolder, display, scale, debuggingPort }: BrowserOptions): string[] {
  return [
    '--remote-debugging-pipe',
    ...(debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`]),
    `--user-data-dir=${profileFolder}`,
    `--class=${name}`,
    `--force-device-scale-factor=${scale}`,
    // On a busy machine its first window is on the screen before we can hide it.
    ...(display
      ? ['--ozone-platform=x11', '--window-position=-30000,0', '--window-size=1,1']
      : ['--headless=new']),
    // Its sandbox refuses to run for root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ...WITHOUT_QUESTIONS,
    '--disable-popup-blocking',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    // Pages load before their window is shown. Some versions drop every key and click until that has been drawn once.
    '--allow-pre-commit-input',
    '--autoplay-policy=no-user-gesture-required',
    // A page that it tries again by itself, in vain, would seem to have arrived.
    '--disable-auto-reload',
    '--disable-background-networking',
    // It would make itself known for push messages, which no page gets. No browser ever connects to this port.
    '--gcm-checkin-url=http://localhost:9',
    '--disable-component-update',
    '--disable-breakpad',
    '--disable-sync',
    '--disable-pinch',
    '--password-store=basic',
    `--disable-features=${UNUSED_FEATURES}`,
    // The one window that the user never sees: all others are opened from it, and it keeps the browser alive.
    '--app=data:text/html,',
    // Else it would open that one where the user was last.
    '--profile-directory=Default',
  ]
}
