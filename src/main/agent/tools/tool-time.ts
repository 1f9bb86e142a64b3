import { withinTime } from '../../base/within-time'

const REMOTE_TOOL_TIMEOUT_MS = 30_000

/**
 * Runs a network request of a tool with a time limit. If it is interrupted, the model gets an error that says
 * whether it was cancelled or timed out.
 */
export function withToolTimeout<Result>(
  toolName: string,
  signal: AbortSignal,
  request: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  return withinTime(REMOTE_TOOL_TIMEOUT_MS, signal, async end => {
    try {
      return await request(end)
    } catch (error) {
      if (signal.aborted) throw new Error(`${toolName} was cancelled`)
      if (end.aborted) throw new Error(`${toolName} timed out after ${REMOTE_TOOL_TIMEOUT_MS / 1000}s`)
      throw error
    }
  })
}
