// Locks that keep two starts at the same time from installing, building or starting the same thing twice.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { closeSync, mkdirSync, openSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const folder = path.join(homedir(), '.nuvra')
const clone = createHash('sha256')
  .update(import.meta.url)
  .digest('hex')
  .slice(0, 16)
const TAKEN = 75

/**
 * Takes the lock for a job without waiting. Returns the function that releases it, which also happens when
 * this process ends, or `null` when another process has the lock.
 */
export function tryLock(job) {
  const file = open(`${job}-${clone}.turn`)
  if (file === null) return () => {}
  // `flock` locks the open file, not its own process: the lock remains when `flock` has exited.
  const { status } = spawnSync('flock', ['--nonblock', '--conflict-exit-code', TAKEN, 3], {
    stdio: ['ignore', 'ignore', 'ignore', file],
  })
  if (status !== TAKEN) return () => closeSync(file)
  closeSync(file)
  return null
}

/**
 * Opens a lock file that other users can't open, so that they can't block this user. `null` when the home
 * folder isn't writable.
 */
function open(name) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    return openSync(path.join(folder, name), 'a', 0o600)
  } catch {
    return null
  }
}

/** Waits until no other process does the same job for this folder. */
export async function takeLock(job) {
  for (let attempt = 0; ; attempt++) {
    const releaseLock = tryLock(job)
    if (releaseLock) return releaseLock
    if (attempt === 10)
      console.error('Waiting until another start has finished installing or building in this folder')
    await wait(100)
  }
}
