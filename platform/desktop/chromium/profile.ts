import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { PREFERENCES, SINGLETON_FILES, SINGLETON_SOCKET, SITE_PREFERENCES } from './browser-habits'
import { deleteVisitedAddresses } from './visited-addresses'

/** A file in the profile folder with the process id of the browser. */
const PROCESS_FILE = 'Process'
const PATIENCE_MS = 2000

/** Makes the browser's folder usable, also after a crash that left it locked. */
export async function prepareProfile(folder: string): Promise<void> {
  await previousBrowserEnded(folder)
  releaseProfile(folder)
  writePreferences(path.join(folder, 'Default'), PREFERENCES)
}

/**
 * Writes the settings for the profile of an outside site, a folder within the browser's own. To be called
 * before the browser first opens that profile.
 */
export function prepareSiteProfile(folder: string, name: string): void {
  writePreferences(path.join(folder, name), SITE_PREFERENCES)
}

type Values = Record<string, unknown>

/** Merges these values into the profile's settings, where the browser keeps many more. */
function writePreferences(folder: string, values: Values): void {
  const file = path.join(folder, 'Preferences')
  const stored = readPreferences(file)
  const wanted = withValues(stored ?? {}, values)
  if (isDeepStrictEqual(wanted, stored)) return
  mkdirSync(folder, { recursive: true })
  // Write a new file and rename it: a crash in between leaves the old settings whole.
  const unfinished = `${file}.new`
  try {
    writeFileSync(unfinished, JSON.stringify(wanted), { mode: 0o600, flush: true })
    renameSync(unfinished, file)
  } catch (error) {
    rmSync(unfinished, { force: true })
    // Errors are ignored if there are older settings: on a full disk the browser can still run with them.
    if (!stored) throw error
  }
}

/** Reads the browser's settings; `null` when it would start with new ones: the file is missing or damaged. */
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

/**
 * Stores the browser's process id for the next start of the application: a browser that is just starting
 * hasn't locked its profile yet.
 */
export function markProfile(folder: string, browser: number): void {
  try {
    writeFileSync(path.join(folder, PROCESS_FILE), String(browser))
  } catch {
    // Ignore a failed write, as on a full disk: an error would leave the running browser without an
    // application that manages its windows.
  }
}

/**
 * Deletes what a closed or killed browser leaves behind: the addresses that it has visited, its lock files, and
 * the folder of its socket.
 */
export function releaseProfile(folder: string): void {
  if (existsSync(path.join(folder, PROCESS_FILE))) deleteVisitedAddresses(folder)
  const socket = socketFolder(folder)
  if (socket) rmSync(socket, { recursive: true, force: true })
  for (const name of [...SINGLETON_FILES, PROCESS_FILE]) {
    rmSync(path.join(folder, name), { force: true })
  }
}

/**
 * Returns the folder of the running browser's socket; `null` while no browser has locked the profile. It is
 * outside the profile, whose path may be too long for a socket.
 */
export function socketFolder(folder: string): string | null {
  try {
    return path.dirname(readlinkSync(path.join(folder, SINGLETON_SOCKET)))
  } catch {
    return null
  }
}

/**
 * Waits until the browser of a killed application has exited, and kills it if it doesn't. A new browser would
 * hand its work over to the old one and exit.
 */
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
