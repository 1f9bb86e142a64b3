import type { WireEvents } from '#shared/runtime/events'

/** What came of the polish over the speech stream. */
export interface PolishStreamState {
  /** Everything that was said is recognised. */
  asrDone: boolean
  /** The polished text so far. */
  accumulated: string
  /** All of it. */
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

/** The back end hung up before it had said everything. */
export function wasCut({ wsClose }: PolishStreamState): boolean {
  return wsClose !== null && wsClose.code !== CLOSED_NORMALLY
}
