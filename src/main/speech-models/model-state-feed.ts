import { type SpeechModel, type SpeechModels, speechModelsSchema } from '#shared/speech-models/records'
import type { AuthorizedClient } from '../backend/authorized-client'
import { NotSignedInError } from '../backend/authorized-client'
import { readEventStream } from '../backend/event-stream'
import { singleFlight } from '../base/single-flight'

/**
 * The states of all speech models. `null` while they aren't known, if the service needs none, or if no user
 * is signed in.
 */
export type ModelStates = SpeechModels | null

export const isDownloading = (model: SpeechModel | null) =>
  model?.state === 'fetching' || model?.state === 'unpacking'

const countReady = (states: ModelStates) =>
  Object.values(states?.languages ?? {}).filter(({ state }) => state === 'ready').length

/**
 * Receives the states of the back end's speech models, and their changes while at least one of them is being
 * downloaded.
 */
export class ModelStateFeed {
  readonly #client: Pick<AuthorizedClient, 'request'>
  readonly #changed: (states: ModelStates) => void
  readonly #end = new AbortController()
  #states: ModelStates = null

  constructor(client: Pick<AuthorizedClient, 'request'>, changed: (states: ModelStates) => void) {
    this.#client = client
    this.#changed = changed
  }

  get states(): ModelStates {
    return this.#states
  }

  get isModelComing(): boolean {
    return Object.values(this.#states?.languages ?? {}).some(isDownloading)
  }

  /** Resolves when another model is ready or none is being downloaded. Rejects when the connection breaks. */
  readonly follow = singleFlight(async () => {
    const { signal } = this.#end
    const response = await this.#client.request('/v1/speech-models', { signal }).catch(error => {
      if (error instanceof NotSignedInError) return null
      throw error
    })
    if (!response?.ok || !response.body) return this.#tell(null)
    for await (const event of readEventStream(response.body)) {
      const before = countReady(this.#states)
      this.#tell(speechModelsSchema.safeParse(event).data ?? null)
      if (countReady(this.#states) > before) return
    }
  })

  stop(): void {
    this.#end.abort()
  }

  #tell(states: ModelStates): void {
    this.#states = states
    this.#changed(states)
  }
}
