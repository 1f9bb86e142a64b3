import { mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { PREFERENCES, SINGLETON_FILES, SINGLETON_SOCKET, SITE_PREFERENCES } from './browser-habits'

/** Holds the number of the browser's process. */
const PROCESS_FILE = 'Process'
const PATIENCE_MS = 2000

/** Makes the browser's folder usable, also after a crash that left it locked. */
export async function prepareProfile(folder: string): Promise<void> {
  await previousBrowserEnded(folder)
  releaseProfile(folder)
  writePreferences(path.join(folder, 'Default'), PREFERENCES)
}

/** For a part of the browser's folder that is a site's own. To be called before the browser first opens it. */
export function prepareSiteProfile(folder: string, name: string): void {
  writePreferences(path.join(folder, name), SITE_PREFERENCES)
}

type Values = Record<string, unknown>

/** The browser keeps much more there, which stays. */
function writePreferences(folder: string, values: Values): void {
  const file = path.join(folder, 'Preferences')
  const stored = readPreferences(file)
  const wanted = withValues(stored ?? {}, values)
  if (isDeepStrictEqual(wanted, stored)) return
  mkdirSync(folder, { recursive: true })
  // Whole or not at all, whatever happens meanwhile.
  const unfinished = `${file}.new`
  try {
    writeFileSync(unfinished, JSON.stringify(wanted), { mode: 0o600, flush: true })
    renameSync(unfinished, file)
  } catch (error) {
    rmSync(unfinished, { force: true })
    // On a full disk the browser runs all the same, with what it had.
    if (!stored) throw error
  }
}

/** Null where the browser would begin anew as well. */
function readPreferences(file: string): Values | null {
  try {
    const stored = JSON.parse(readText(file))
    return isRecord(stored) ? stored : null
  } catch {
    return null
  }
}

function withValues(stored: Values, values: Values): Values {
  const changed = Object.entries(values).map(([name, value]) => {
    const before = stored[name]
    return [name, isRecord(value) ? withValues(isRecord(before) ? before : {}, value) : value]
  })
  return { ...stored, ...Object.fromEntries(changed) }
}

const isRecord = (value: unknown): value is Values =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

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
  for (const name of [...SINGLETON_FILES, PROCESS_FILE]) {
    rmSync(path.join(folder, name), { force: true })
  }
}

/** Outside the profile, whose path may be too long for a socket; null while no browser has locked it. */
export function socketFolder(folder: string): string | null {
  try {
    return path.dirname(readlinkSync(path.join(folder, SINGLETON_SOCKET)))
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
