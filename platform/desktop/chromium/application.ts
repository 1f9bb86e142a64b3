import { spawn } from 'node:child_process'
import type {
  Application,
  AppWindow,
  CancellableEvent,
  FolderName,
  Unsubscribe,
  WindowsLoss,
} from '../contract'
import { isPrevented, Listeners } from '../listeners'
import type { SystemApplication } from '../system'
import { hasLoginItem, loginItemWorks, setLoginItem } from '../system/login-item'
import { endTrial } from '../updater/trial'
import type { ChromiumWindows } from './windows'

/**
 * A signal to quit that is repeated after this time ends the application at once: the sender has lost
 * patience. Until then, it counts as the same request.
 */
const IMPATIENCE_MS = 1_000

export interface ApplicationOptions {
  name: string
  version: string
  isPackaged: boolean
  script?: string
  launcher?: string
  start(): Promise<void>
  /** Closes the browser and releases system services, such as shortcuts and the single-instance lock. */
  stop(): Promise<void>
  exit(code: number): void
}

/** Starts, quits and restarts the application. */
export class ChromiumApplication implements Application {
  readonly dock = null
  readonly executable: Application['executable']
  readonly #options: ApplicationOptions
  readonly #system: SystemApplication
  readonly #windows: ChromiumWindows
  readonly #quitRequested = new Listeners<[CancellableEvent]>()
  readonly #quitting = new Listeners()
  readonly #quit = new Listeners<[number]>()
  readonly #lastWindowClosed = new Listeners()
  readonly #windowsLost = new Listeners<[WindowsLoss]>()
  #ready: Promise<void> | null = null
  #exitCode = 0
  #isExiting = false
  #startsAgain = false
  #isToStayEnded = false
  readonly #signalledAt = new Map<NodeJS.Signals, number>()

  constructor(options: ApplicationOptions, system: SystemApplication, windows: ChromiumWindows) {
    this.#options = options
    this.executable = { path: process.execPath, args: [options.script ?? process.argv[1]!] }
    this.#system = system
    this.#windows = windows
    windows.onLastClosed(() => {
      if (this.#isExiting) return
      if (this.#lastWindowClosed.size) this.#lastWindowClosed.emit()
      else this.quit()
    })
  }

  get name(): string {
    return this.#options.name
  }

  get version(): string {
    return this.#options.version
  }

  get isPackaged(): boolean {
    return this.#options.isPackaged
  }

  folder(name: FolderName): string {
    return this.#system.folder(name)
  }

  setUserDataFolder(folder: string): void {
    this.#system.setUserDataFolder(folder)
  }

  requestSingleInstance(): boolean {
    return this.#system.requestSingleInstance()
  }

  onSecondInstance(listener: () => void): Unsubscribe {
    return this.#system.onSecondInstance(listener)
  }

  whenReady(): Promise<void> {
    this.#ready ??= this.#options.start()
    return this.#ready
  }

  quit(exitCode = 0): void {
    this.#exitCode ||= exitCode
    // Quit after the current event: a window's close handler may call this while its window is still open.
    queueMicrotask(() => this.#requestQuit())
  }

  stay(): void {
    this.#exitCode = 0
    this.#startsAgain = false
    this.#isToStayEnded = false
    this.#signalledAt.clear()
  }

  /**
   * Quits because of a signal, and cancels a requested restart. An ending session sends several signals at
   * once, which count as one request. A signal that is repeated after `IMPATIENCE_MS` ends the application at
   * once.
   */
  quitOnSignal(signal: NodeJS.Signals): void {
    const now = performance.now()
    const first = this.#signalledAt.get(signal) ?? now
    if (now - first >= IMPATIENCE_MS) this.#options.exit(1)
    this.#signalledAt.set(signal, first)
    this.#isToStayEnded = true
    this.quit()
  }

  loseWindows(loss: WindowsLoss): void {
    if (this.#windowsLost.size) {
      this.#windowsLost.emit(loss)
    } else {
      console.error(`${this.name} ends: ${loss.reason}`)
      this.#exitCode = 1
      this.#requestQuit()
    }
    for (const window of this.#windows.all()) window.markClosed()
  }

  relaunch(): void {
    this.#startsAgain = true
  }

  onQuitRequested(listener: (event: CancellableEvent) => void): Unsubscribe {
    return this.#quitRequested.add(listener)
  }

  onQuitting(listener: () => void): Unsubscribe {
    return this.#quitting.add(listener)
  }

  onQuit(listener: (exitCode: number) => void): Unsubscribe {
    return this.#quit.add(listener)
  }

  onLastWindowClosed(listener: () => void): Unsubscribe {
    return this.#lastWindowClosed.add(listener)
  }

  onWindowsLost(listener: (loss: WindowsLoss) => void): Unsubscribe {
    return this.#windowsLost.add(listener)
  }

  onReactivated(): Unsubscribe {
    // Does nothing: only the dock of macOS re-activates an application.
    return () => {}
  }

  onWindowFocused(listener: (window: AppWindow) => void): Unsubscribe {
    return this.#windows.onWindowFocused(listener)
  }

  hasLoginItem(): boolean {
    const hasOne = hasLoginItem(this.name)
    // Write the login item again if its program is gone: on a new computer the home folder may have another
    // path.
    if (hasOne && !loginItemWorks(this.name)) this.setLoginItem(true)
    return hasOne
  }

  setLoginItem(openAtLogin: boolean): void {
    // The login item starts the program that the user started, not the script of this version: that program
    // stays the same through updates, and also starts the back end.
    const { launcher } = this.#options
    const command = launcher
      ? [launcher]
      : [process.execPath, process.env.NUV_START_SCRIPT ?? process.argv[1]!]
    setLoginItem(this.name, command, openAtLogin)
  }

  preferredLanguages(): string[] {
    const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env
    const names = [...(LANGUAGE?.split(':') ?? []), LC_ALL, LC_MESSAGES, LANG]
    const languages = names.map(name => name?.replace(/[.@].*/, '').replace('_', '-'))
    return [
      ...new Set(languages.filter(language => language && language !== 'C' && language !== 'POSIX')),
    ] as string[]
  }

  locale(): string {
    return this.preferredLanguages()[0] ?? 'en-US'
  }

  setUserModelId(): void {
    // Does nothing: only Windows groups an application's windows by an id.
  }

  #requestQuit(): void {
    if (this.#isExiting || isPrevented(this.#quitRequested)) return
    for (const window of this.#windows.all()) {
      window.close()
      if (!window.isDestroyed()) return
    }
    this.#isExiting = true
    this.#quitting.emit()
    this.#options.stop().finally(async () => {
      this.#quit.emit(this.#exitCode)
      if (this.#startsAgain && !this.#isToStayEnded) await startAgain(this.#options.launcher)
      this.#options.exit(this.#exitCode)
    })
  }
}

/**
 * Starts the application again. If another program has started this process and runs more beside it, such as
 * the back end, that program is asked to do it.
 */
async function startAgain(launcher?: string): Promise<void> {
  await endTrial()
  if (process.connected) {
    await new Promise(resolve => process.send!('start again', resolve))
    return
  }
  const [program, script, ...args] = process.argv
  const command = launcher ? [launcher] : [program!, ...process.execArgv, script!]
  spawn(command[0]!, [...command.slice(1), ...args], { detached: true, stdio: 'ignore' }).unref()
}
