import { setTimeout as delay } from 'node:timers/promises'

/** Asks again until there is an answer; what still fails after the time is told with its last error. */
export async function waitUntil<T>(
  what: string,
  ask: () => Promise<T | null | undefined | false> | T | null | undefined | false,
  { timeout = 45_000, every = 10 } = {},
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
