import { withinTime } from '../../base/within-time'

const never = new AbortController().signal

/** Work that was interrupted fails with what interrupted it, whatever it threw itself. */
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
