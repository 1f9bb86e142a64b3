import { setTimeout as delay } from 'node:timers/promises'

/** Default timeout of `waitUntil`, far longer than anything takes on an idle machine. */
export const LONGEST_WAIT_MS = 45_000

/**
 * Calls `ask` until it returns something truthy, and resolves to that. After the timeout it throws, with the
 * error of the last call as the cause if that call failed.
 */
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
  throw new Error(`Timed out after ${timeout} ms, waiting until ${what}`, { cause: failure })
}
