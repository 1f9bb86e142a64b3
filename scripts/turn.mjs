// Two starts at once must not install, build or begin the same thing twice: the second waits for the first.
import { createHash } from 'node:crypto'
import { createServer } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

const clone = createHash('sha256')
  .update(import.meta.url)
  .digest('hex')

/** Gives the function that ends the turn; the end of this process does it too. */
export async function takeTurn(job) {
  for (let attempt = 0; ; attempt++) {
    // A name in the system's abstract namespace is taken by one process at a time and leaves no file.
    const turn = createServer().on('error', () => {})
    turn.listen(`\0${job}-${clone}`)
    if (turn.listening) return () => turn.close()
    if (attempt === 20) console.error('Waiting for another start, which is at work in this folder')
    await wait(50)
  }
}
