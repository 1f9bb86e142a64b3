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

/** All that sites have to ask for, by the browser's names. */
const PERMISSIONS = [
  'ar',
  'bluetooth_guard',
  'bluetooth_scanning',
  'captured_surface_control',
  'clipboard',
  'durable_storage',
  'file_system_write_guard',
  'geolocation',
  'hand_tracking',
  'hid_guard',
  'idle_detection',
  'local_fonts',
  'local_network',
  'local_network_access',
  'loopback_network',
  'media_stream_camera',
  'media_stream_mic',
  'midi',
  'midi_sysex',
  'notifications',
  'protocol_handler',
  'sensors',
  'serial_guard',
  'storage_access',
  'usb_guard',
  'vr',
  'web_app_installation',
  'window_placement',
]
const REFUSED = 2
const FIRST_SITE_PREFERENCES = {
  ...FIRST_PREFERENCES,
  profile: { default_content_setting_values: Object.fromEntries(PERMISSIONS.map(name => [name, REFUSED])) },
  hardware: { screen_capture_enabled: false },
  /** The browser offers to keep no passwords, addresses and cards: it would ask above the site. */
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

/** Makes the browser's folder usable, also after a crash that left it locked. */
export async function prepareProfile(folder: string): Promise<void> {
  writeFirstPreferences(path.join(folder, 'Default'), FIRST_PREFERENCES)
  await previousBrowserEnded(folder)
  releaseProfile(folder)
}

/** Sites in a part of the browser's folder that is their own get no permission. Before the browser first opens it. */
export function prepareSiteProfile(folder: string, name: string): void {
  writeFirstPreferences(path.join(folder, name), FIRST_SITE_PREFERENCES)
}

function writeFirstPreferences(folder: string, values: object): void {
  const preferences = path.join(folder, 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(folder, { recursive: true })
  writeFileSync(preferences, JSON.stringify(values))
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
