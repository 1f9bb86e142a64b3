import type { WireEvents } from '#shared/runtime/events'

/** The polished text that a speech stream has delivered so far, or the reason why polishing failed. */
export interface PolishStreamState {
  /** True once the back end has recognised all speech. */
  asrDone: boolean
  /** The part of the polished text that has arrived so far. */
  accumulated: string
  /** The complete polished text; `null` until it has arrived. */
  full: string | null
  error: string | null
  errorCode?: string
  errorCategory?: string
  errorDetails?: unknown
  wsClose: Omit<WireEvents['ws-close'], 'sessionId'> | null
  model: string
  outputModeEcho: string
  promptVersion: unknown
}

export function createPolishStreamState(members: Partial<PolishStreamState> = {}): PolishStreamState {
  return {
    asrDone: false,
    accumulated: '',
    full: null,
    error: null,
    wsClose: null,
    model: '',
    outputModeEcho: '',
    promptVersion: 0,
    ...members,
  }
}

const CLOSED_NORMALLY = 1000

/** Whether the speech stream was closed by an error, so that the polished text may be incomplete. */
export function closedWithError({ wsClose }: PolishStreamState): boolean {
  return wsClose !== null && wsClose.code !== CLOSED_NORMALLY
}
