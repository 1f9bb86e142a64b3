import { setTimeout as delay } from 'node:timers/promises'

/** Far longer than anything takes where the machine has nothing else to do. */
export const LONGEST_WAIT_MS = 45_000

/** Asks again until there is an answer; what still fails after the time is told with its last error. */
export async function waitUntil<T>(
  what: string,
  ask: () => Promise<T | null | undefined | false> | T | null | undefined | false,
  { timeout = LONGEST_WAIT_MS, every = 10 } = {},
): Promise<T> {
  const deadline = Date.now() + timeout
  let failure: unknown
  do {
    try {
      const answer = await ask()
      if (answer) return answer
      failure = undefined
    } catch (error) {
      failure = error
    }
    await delay(every)
  } while (Date.now() < deadline)
  throw new Error(`Waited ${timeout} ms in vain: ${what}`, { cause: failure })
}
