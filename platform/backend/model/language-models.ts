import type { BackendSettings } from '../settings'
import { ChatModel } from './chat-model'
import { findModel } from './model-server'

const PATIENCE_MS = 2_000

/** The language model that the user has, if they have one. It may come and go at any time. */
export class LanguageModels {
  private last: ChatModel | null = null
  private search: Promise<ChatModel | null> | null = null

  constructor(private readonly settings: Pick<BackendSettings, 'modelServers'>) {}

  /** The one that was there last: nobody has to wait for a server that doesn't answer. */
  get known(): ChatModel | null {
    return this.last && this.settings.modelServers.includes(this.last.server) ? this.last : null
  }

  /** Looks for one unless it is known. */
  async find(): Promise<ChatModel | null> {
    return this.known ?? this.lookAround()
  }

  private lookAround(): Promise<ChatModel | null> {
    this.search ??= this.look().finally(() => {
      this.search = null
    })
    return this.search
  }

  /** Somebody begins to speak: when they are done, the model should be there and awake. */
  async prepare(): Promise<void> {
    // The server that its user prefers may have come meanwhile.
    const isPreferred = this.known?.server === this.settings.modelServers[0]
    const model = isPreferred ? this.known : await this.lookAround()
    await model?.wake().catch(() => {})
  }

  private async look(): Promise<ChatModel | null> {
    for (const server of this.settings.modelServers) {
      const name = await findModel(server, AbortSignal.timeout(PATIENCE_MS))
      if (name === null) continue
      if (this.known?.server === server && this.known.name === name) return this.known
      const model = new ChatModel(server, name, () => {
        if (this.last === model) this.last = null
      })
      this.last = model
      return model
    }
    return null
  }
}
