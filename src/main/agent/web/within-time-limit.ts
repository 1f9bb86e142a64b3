import { withinTime } from '../../base/within-time'

const never = new AbortController().signal

/**
 * Runs work with a time limit. Interrupted work fails with a timeout or the reason of the abort, whatever
 * error the interruption has caused in it.
 */
export function withinTimeLimit<Result>(
  milliseconds: number,
  signal: AbortSignal = never,
  work: (end: AbortSignal) => Promise<Result>,
): Promise<Result> {
  return withinTime(milliseconds, signal, async end => {
    try {
      return await work(end)
    } catch (error) {
      signal.throwIfAborted()
      if (end.aborted) throw new DOMException(`timed out after ${milliseconds}ms`, 'TimeoutError')
      throw error
    }
  })
}
