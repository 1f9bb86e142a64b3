import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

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
  // A browser whose application has just been killed is on its way out.
  for (let waited = 0; isHeld(folder) && waited < 5000; waited += 20) await delay(20)
  releaseProfile(folder)
}

/** Takes away what a killed browser leaves behind: its lock, and the folder of its socket. */
export function releaseProfile(folder: string): void {
  const socket = linkTarget(path.join(folder, 'SingletonSocket'))
  if (socket) rmSync(path.dirname(socket), { recursive: true, force: true })
  for (const name of ['SingletonSocket', 'SingletonLock', 'SingletonCookie']) {
    rmSync(path.join(folder, name), { force: true })
  }
}

function isHeld(folder: string): boolean {
  const owner = Number(linkTarget(path.join(folder, 'SingletonLock'))?.split('-').pop())
  if (!owner) return false
  try {
    process.kill(owner, 0)
    return true
  } catch {
    return false
  }
}

function linkTarget(link: string): string | null {
  try {
    return readlinkSync(link)
  } catch {
    return null
  }
}
