import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/** Holds the number of the browser's process. */
const PROCESS_FILE = 'Process'
const PATIENCE_MS = 2000

const FIRST_PREFERENCES = {
  /** The desktop's own window frames, as other applications have them. */
  browser: { custom_chrome_frame: false },
  /** The browser offers to translate no page. */
  translate: { enabled: false },
}

/** Makes the browser's folder usable, also after a crash that left it locked. */
export async function prepareProfile(folder: string): Promise<void> {
  const preferences = path.join(folder, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(path.dirname(preferences), { recursive: true })
    writeFileSync(preferences, JSON.stringify(FIRST_PREFERENCES))
  }
  await previousBrowserEnded(folder)
  releaseProfile(folder)
}

/** Tells the next start whose the folder is: a browser that is just starting has yet to lock it. */
export function markProfile(folder: string, browser: number): void {
  try {
    writeFileSync(path.join(folder, PROCESS_FILE), String(browser))
  } catch {
    // On a full disk the browser runs all the same, and somebody has to look after its windows.
  }
}

/** Takes away what a killed browser leaves behind: its lock, and the folder of its socket. */
export function releaseProfile(folder: string): void {
  const socket = socketFolder(folder)
  if (socket) rmSync(socket, { recursive: true, force: true })
  for (const name of ['SingletonSocket', 'SingletonLock', 'SingletonCookie', PROCESS_FILE]) {
    rmSync(path.join(folder, name), { force: true })
  }
}

/** Outside the profile, whose path may be too long for a socket; null while no browser has locked it. */
export function socketFolder(folder: string): string | null {
  try {
    return path.dirname(readlinkSync(path.join(folder, 'SingletonSocket')))
  } catch {
    return null
  }
}

/** When its application has just been killed it is on its way out; the next one would be sent to it, and end. */
async function previousBrowserEnded(folder: string): Promise<void> {
  const browser = Number(readText(path.join(folder, PROCESS_FILE)))
  if (!browser) return
  const isRunning = () => readText(`/proc/${browser}/cmdline`).includes(`--user-data-dir=${folder}`)
  for (let waited = 0; isRunning() && waited < 5000; waited += 20) {
    if (waited === PATIENCE_MS) process.kill(-browser, 'SIGKILL')
    await delay(20)
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
