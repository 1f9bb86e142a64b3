// Two starts at once must not install, build or begin the same thing twice.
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

/** Gives the function that ends the turn, which the end of this process does too; null when another has it. */
export function tryTurn(job) {
  const turn = open(`${job}-${clone}.turn`)
  if (turn === null) return () => {}
  // The lock belongs to the open file, and stays when the program that asked for it has ended.
  const { status } = spawnSync('flock', ['--nonblock', '--conflict-exit-code', TAKEN, 3], {
    stdio: ['ignore', 'ignore', 'ignore', turn],
  })
  if (status !== TAKEN) return () => closeSync(turn)
  closeSync(turn)
  return null
}

/** Other users can't open it, and so can't keep this one waiting. Null where the home folder can't be written. */
function open(name) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    return openSync(path.join(folder, name), 'a', 0o600)
  } catch {
    return null
  }
}

/** Waits until no other process does the same job for this folder. */
export async function takeTurn(job) {
  for (let attempt = 0; ; attempt++) {
    const endTurn = tryTurn(job)
    if (endTurn) return endTurn
    if (attempt === 10) console.error('Waiting for another start, which is at work in this folder')
    await wait(100)
  }
}
