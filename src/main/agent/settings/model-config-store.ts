import { Mutex } from 'async-mutex'
import { z } from 'zod'
import type { Vault } from '#desktop/contract'
import type { AgentModelConfigView } from '#shared/agent/model'
import type { agentModelConfigPatchSchema } from '#shared/settings/agent-schema'
import {
  AGENT_MODEL_SOURCES,
  type AgentModelSource,
  type AgentSecretSlot,
  DEFAULT_BYOK_BASE_URL,
  type OwnSearchProvider,
  REASONING_EFFORT_LEVELS,
  SEARCH_PROVIDER_IDS,
} from '#shared/settings/vocabulary'
import { JsonFileStore } from '../../base/json-file-store'
import { mt } from '../../base/language'
import type { AgentModelRoute } from '../model/route'
import { normalizeBaseUrl } from './base-url'
import {
  canSeal,
  openSecret,
  type SealedSecret,
  sealedSecretSchema,
  sealSecret,
  viewOfSecret,
} from './sealed-secret'

const modelConfigSchema = z.object({
  version: z.literal(1).default(1),
  source: z.enum(AGENT_MODEL_SOURCES).default('nuv'),
  byok: z
    .object({
      baseUrl: z.string().default(DEFAULT_BYOK_BASE_URL),
      model: z.string().default(''),
      reasoningEffort: z.enum(REASONING_EFFORT_LEVELS).default('off'),
      key: sealedSecretSchema.optional(),
    })
    .prefault({}),
  search: z
    .object({
      provider: z.enum(SEARCH_PROVIDER_IDS).default('nuv'),
      keys: z
        .object({ tavily: sealedSecretSchema, brave: sealedSecretSchema, exa: sealedSecretSchema })
        .partial()
        .prefault({}),
    })
    .prefault({}),
})
type ModelConfig = z.output<typeof modelConfigSchema>

/** Thrown when the user has to complete or correct the settings of their own model or search provider. */
export class AgentModelConfigError extends Error {
  override readonly name = 'AgentModelConfigError'
}

/** Error message of the web search, written for the model that called it. */
export const SEARCH_UNAVAILABLE_MESSAGE =
  "Web search is unavailable: Nuvra search can't be used with the user's own API key. Ask the user to choose a search provider and add its key in Settings → Nuvra Agent."

export interface SearchCredentials {
  provider: OwnSearchProvider
  apiKey: string
}

/**
 * Stores which model answers the user, which provider searches the web, and the API keys for both. A running
 * turn keeps the model that it began with.
 */
export class AgentModelConfigStore {
  readonly #file: JsonFileStore<ModelConfig>
  readonly #vault: Vault
  /** Runs changes of the agent's settings one after another, so that none overwrites another. */
  readonly #changes = new Mutex()

  constructor(filePath: string, vault: Vault) {
    this.#file = new JsonFileStore(filePath, modelConfigSchema, modelConfigSchema.parse({}))
    this.#vault = vault
  }

  async view(): Promise<AgentModelConfigView> {
    const { source, byok, search } = await this.#file.read()
    const { tavily, brave, exa } = search.keys
    return {
      source,
      byok: { ...byok, key: viewOfSecret(byok.key) },
      search: {
        provider: search.provider,
        keys: { tavily: viewOfSecret(tavily), brave: viewOfSecret(brave), exa: viewOfSecret(exa) },
      },
      encryptionAvailable: canSeal(this.#vault),
    }
  }

  async getSource(): Promise<AgentModelSource> {
    return (await this.#file.read()).source
  }

  update(patch: z.output<typeof agentModelConfigPatchSchema>): Promise<AgentModelConfigView> {
    return this.#change(({ source, byok, search, ...config }) => ({
      ...config,
      source: patch.source ?? source,
      byok: {
        ...byok,
        baseUrl: patch.baseUrl === undefined ? byok.baseUrl : toStoredBaseUrl(patch.baseUrl),
        model: patch.model ?? byok.model,
        reasoningEffort: patch.reasoningEffort ?? byok.reasoningEffort,
      },
      search: { ...search, provider: patch.searchProvider ?? search.provider },
    }))
  }

  /** Stores the user's API key for a model or search provider. `null` deletes it. */
  setSecret(slot: AgentSecretSlot, key: string | null): Promise<AgentModelConfigView> {
    return this.#change(config => {
      const secret = key === null ? undefined : sealSecret(this.#vault, key)
      if (slot === 'model') return { ...config, byok: { ...config.byok, key: secret } }
      const keys = { ...config.search.keys, [slot]: secret }
      return { ...config, search: { ...config.search, keys } }
    })
  }

  /** Returns the decrypted API key for a model or search provider; `null` when none is stored. */
  async readSecret(slot: AgentSecretSlot): Promise<string | null> {
    const { byok, search } = await this.#file.read()
    return this.#open(slot === 'model' ? byok.key : search.keys[slot])
  }

  async resolveModelRoute(): Promise<AgentModelRoute> {
    const { source, byok } = await this.#file.read()
    if (source === 'nuv') return { kind: 'nuv' }
    const apiKey = this.#open(byok.key)
    const baseUrl = normalizeBaseUrl(byok.baseUrl)
    const model = byok.model.trim()
    if (!apiKey || !baseUrl || !model) {
      throw new AgentModelConfigError(mt('自己的 API 还没配置完整：需要 Base URL、API Key 和模型'))
    }
    return { kind: 'byok', baseUrl, model, reasoningEffort: byok.reasoningEffort, apiKey }
  }

  /**
   * Returns the user's own search provider and its key. `null` when the back end does the search, which it
   * only does for its own model.
   */
  async resolveSearchCredentials(): Promise<SearchCredentials | null> {
    const { source, search } = await this.#file.read()
    const { provider, keys } = search
    const apiKey = provider === 'nuv' ? null : this.#open(keys[provider])
    if (provider !== 'nuv' && apiKey) return { provider, apiKey }
    if (source === 'byok') throw new AgentModelConfigError(SEARCH_UNAVAILABLE_MESSAGE)
    return null
  }

  #open(secret: SealedSecret | undefined): string | null {
    return secret ? openSecret(this.#vault, secret) : null
  }

  #change(change: (config: ModelConfig) => ModelConfig): Promise<AgentModelConfigView> {
    return this.#changes.runExclusive(async () => {
      await this.#file.write(change(await this.#file.read()))
      return this.view()
    })
  }
}

function toStoredBaseUrl(text: string): string {
  const baseUrl = text ? normalizeBaseUrl(text) : DEFAULT_BYOK_BASE_URL
  if (!baseUrl) throw new AgentModelConfigError(mt('Base URL 必须是 http(s) 地址'))
  return baseUrl
}
