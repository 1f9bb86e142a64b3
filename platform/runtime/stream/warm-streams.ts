import { Mutex } from 'async-mutex'
import type { ParsedReply } from '#shared/runtime/requests'
import type { StartFrame } from '../../speech/protocol'
import { RuntimeFailure } from '../failure'
import { SocketPipe } from './socket-pipe'
import type { SpeechPipe, StreamEnd } from './speech-pipe'

const READY_MS = 10_000

export interface WarmRequest {
  wsUrl: string
  sessionToken: string
  start: StartFrame
  serverReadyEvent: boolean
}

type WarmReply = ParsedReply<'POST /warm/up'>

/** Keeps a speech stream open ahead of the next dictation, which can then start at once. */
export class WarmStreams {
  readonly #turns = new Mutex()
  #lastHandle = 0
  #held: { handle: number; pipe: SpeechPipe } | null = null

  /** Opens a stream, which replaces the former one once it is ready for sound. Resolves then. */
  warmUp(request: WarmRequest): Promise<WarmReply> {
    return this.#turns.runExclusive(() => this.#open(request))
  }

  /** Hands the stream over to a dictation; `null` when it was closed or replaced meanwhile. */
  claim(handle: number): SpeechPipe | null {
    if (this.#held?.handle !== handle) return null
    const { pipe } = this.#held
    this.#held = null
    return pipe
  }

  drop(handle: number): void {
    this.claim(handle)?.close()
  }

  close(): void {
    if (this.#held) this.drop(this.#held.handle)
  }

  async #open({ wsUrl, sessionToken, start, serverReadyEvent }: WarmRequest): Promise<WarmReply> {
    let patience: NodeJS.Timeout | undefined
    try {
      const pipe = await new Promise<SpeechPipe>((resolve, reject) => {
        const opening = new SocketPipe(wsUrl, sessionToken)
        opening.listen({
          frame: frame => {
            if (frame.type === (serverReadyEvent ? 'ready' : 'started')) resolve(opening)
          },
          ended: end => reject(warmFailure(end)),
        })
        opening.send({ ...start, warm: true })
        patience = setTimeout(() => {
          opening.close()
          reject(warmFailure({ code: 1006, reason: 'timeout' }))
        }, READY_MS)
      })
      return this.#hold(pipe, serverReadyEvent)
    } finally {
      clearTimeout(patience)
    }
  }

  #hold(pipe: SpeechPipe, serverReady: boolean): WarmReply {
    this.close()
    const handle = ++this.#lastHandle
    this.#held = { handle, pipe }
    pipe.listen({ frame() {}, ended: () => void this.claim(handle) })
    // Reports the same time for the connection and the start frame, which was sent when the socket opened.
    const connectedAt = pipe.connectedAt ?? Date.now()
    return {
      warmHandleId: handle,
      wsAcceptedAt: connectedAt,
      startFrameSentAt: connectedAt,
      serverReadyAt: serverReady ? Date.now() : null,
      serverReady,
    }
  }
}

function warmFailure(end: StreamEnd): RuntimeFailure {
  return new RuntimeFailure(end.error_code ?? 'connection_error', `No warm stream: ${end.reason}`, {
    category: end.category ?? 'connection',
    details: end.details,
  })
}
