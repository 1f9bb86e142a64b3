// Two starts at once must not install, build or begin the same thing twice.
import { createHash } from 'node:crypto'
import { createServer } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

const clone = createHash('sha256')
  .update(import.meta.url)
  .digest('hex')

/** Gives the function that ends the turn, which the end of this process does too; null when another has it. */
export function tryTurn(job) {
  // A name in the system's abstract namespace is taken by one process at a time and leaves no file.
  const turn = createServer().on('error', () => {})
  turn.listen(`\0${job}-${clone}`)
  return turn.listening ? () => turn.close() : null
}

/** Waits until no other process does the same job for this folder. */
export async function takeTurn(job) {
  for (let attempt = 0; ; attempt++) {
    const endTurn = tryTurn(job)
    if (endTurn) return endTurn
    if (attempt === 20) console.error('Waiting for another start, which is at work in this folder')
    await wait(50)
  }
}
