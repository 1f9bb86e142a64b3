import type { BackendSettings } from '../settings'
import { ChatModel } from './chat-model'
import { findModel } from './model-server'

const PATIENCE_MS = 2_000

/** Finds the user's language model, if there is one. Its server can start and stop at any time. */
export class LanguageModels {
  private last: ChatModel | null = null
  private search: Promise<ChatModel | null> | null = null

  constructor(private readonly settings: Pick<BackendSettings, 'modelServers'>) {}

  /** The model that was found last. Whether its server still runs isn't checked, since that takes time. */
  get lastFound(): ChatModel | null {
    return this.last && this.settings.modelServers.includes(this.last.server) ? this.last : null
  }

  /** Returns the model that was found last or, if there is none, searches for one. */
  async find(): Promise<ChatModel | null> {
    return this.lastFound ?? this.lookAround()
  }

  private lookAround(): Promise<ChatModel | null> {
    this.search ??= this.look().finally(() => {
      this.search = null
    })
    return this.search
  }

  /** Finds and loads the model while the user is speaking, so that it is ready for the text. */
  async prepare(): Promise<void> {
    // Search again unless the model is on the preferred server, which may have started since the last search.
    const isPreferred = this.lastFound?.server === this.settings.modelServers[0]
    const model = isPreferred ? this.lastFound : await this.lookAround()
    await model?.wake().catch(() => {})
  }

  private async look(): Promise<ChatModel | null> {
    for (const server of this.settings.modelServers) {
      const name = await findModel(server, AbortSignal.timeout(PATIENCE_MS))
      if (name === null) continue
      if (this.lastFound?.server === server && this.lastFound.name === name) return this.lastFound
      const model = new ChatModel(server, name, () => {
        if (this.last === model) this.last = null
      })
      this.last = model
      return model
    }
    return null
  }
}
