import { Mutex } from 'async-mutex'
import type { AgentModelConfigView, AgentModelProbeResult, AgentSearchProbeResult } from '#shared/agent/model'
import type { DesktopApi } from '#shared/desktop-api'
import type { AgentModelSource, AgentSecretSlot, SearchProviderId } from '#shared/settings/vocabulary'

export type ProbeState<Result> = { phase: 'idle' } | { phase: 'running' } | { phase: 'ended'; result: Result }

type TextName = 'baseUrl' | 'model'

export interface AgentModelSettingsState {
  /** The saved settings for the agent's language model and web search. `null` until they are loaded. */
  config: AgentModelConfigView | null
  isLoadFailed: boolean
  /** Translation key that says why the last change couldn't be saved, otherwise `null`. */
  saveFailure: string | null
  /** Text that the user has typed but that isn't saved yet, by its field. */
  texts: Partial<Record<TextName, string>>
  keys: Partial<Record<AgentSecretSlot, string>>
  modelProbe: ProbeState<AgentModelProbeResult>
  searchProbe: ProbeState<AgentSearchProbeResult>
}

export type AgentModelSettingsApi = Pick<
  DesktopApi,
  | 'agentModelConfigGet'
  | 'agentModelConfigUpdate'
  | 'agentModelConfigSetSecret'
  | 'agentModelTest'
  | 'agentSearchTest'
>

export const ENCRYPTION_UNAVAILABLE = '系统加密存储不可用，无法安全保存密钥。'
const IDLE = { phase: 'idle' } as const
const RUNNING = { phase: 'running' } as const

/**
 * The settings for the agent's language model and web search, as the user sees and edits them. A text is
 * saved when its field loses the focus. Meanwhile, unsaved text in other fields stays.
 */
export class AgentModelSettings {
  readonly #api: AgentModelSettingsApi
  readonly #onSourceChange: () => void
  readonly #listeners = new Set<() => void>()
  // One request at a time. A click that leaves a field can start a test, which waits for the field's save.
  readonly #requests = new Mutex()
  #state: AgentModelSettingsState = {
    config: null,
    isLoadFailed: false,
    saveFailure: null,
    texts: {},
    keys: {},
    modelProbe: IDLE,
    searchProbe: IDLE,
  }

  constructor(api: AgentModelSettingsApi, onSourceChange: () => void) {
    this.#api = api
    this.#onSourceChange = onSourceChange
  }

  read = (): AgentModelSettingsState => this.#state

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  load = (): Promise<void> =>
    this.#requests.runExclusive(async () => {
      try {
        this.#set({ config: await this.#api.agentModelConfigGet(), isLoadFailed: false })
      } catch (error) {
        console.error('[nuv-renderer] get agent model config failed', error)
        this.#set({ isLoadFailed: true })
      }
    })

  selectSource = (source: AgentModelSource): void => {
    void this.#requests.runExclusive(() => this.#save(() => this.#api.agentModelConfigUpdate({ source })))
  }

  selectSearchProvider = (searchProvider: SearchProviderId): void => {
    const { config } = this.#state
    // Refuses Nuvra's search, which isn't available with the user's own language model.
    if (searchProvider === 'nuv' && config?.source === 'byok') return
    this.#set({ searchProbe: IDLE })
    void this.#requests.runExclusive(() =>
      this.#save(() => this.#api.agentModelConfigUpdate({ searchProvider })),
    )
  }

  writeText = (name: TextName, text: string): void =>
    this.#set({ texts: { ...this.#state.texts, [name]: text } })

  /** Saves those of the fields that the user has changed. Resolves to false when that fails. */
  saveTexts = (...names: TextName[]): Promise<boolean> =>
    this.#requests.runExclusive(async () => {
      const { config, texts } = this.#state
      const written = names.filter(name => texts[name] !== undefined)
      const changed = written.filter(name => texts[name]!.trim() !== config?.byok[name])
      const patch = Object.fromEntries(changed.map(name => [name, texts[name]!.trim()]))
      const isSaved =
        changed.length === 0 || (await this.#save(() => this.#api.agentModelConfigUpdate(patch)))
      if (isSaved) this.#set({ texts: withoutSaved(this.#state.texts, texts, written) })
      return isSaved
    })

  writeKey = (slot: AgentSecretSlot, key: string): void =>
    this.#set({ keys: { ...this.#state.keys, [slot]: key } })

  /** Saves an API key. Resolves to false when that fails. An empty field leaves the stored key as it is. */
  saveKey = (slot: AgentSecretSlot): Promise<boolean> =>
    this.#requests.runExclusive(async () => {
      const { keys } = this.#state
      const key = keys[slot]?.trim()
      if (!key) return true
      if (!(await this.#save(() => this.#api.agentModelConfigSetSecret({ slot, key })))) return false
      this.#set({ keys: withoutSaved(this.#state.keys, keys, [slot]) })
      // Removes the result of the last test, which was for the previous API key.
      const probe = slot === 'model' ? 'modelProbe' : 'searchProbe'
      if (this.#state[probe].phase === 'ended') this.#set({ [probe]: IDLE })
      return true
    })

  testModel = async (): Promise<void> => {
    const end = (modelProbe: AgentModelSettingsState['modelProbe']) => this.#set({ modelProbe })
    end(RUNNING)
    if (!(await this.saveTexts('baseUrl', 'model'))) {
      return end({ phase: 'ended', result: { ok: false, reason: 'invalid_url' } })
    }
    if (!(await this.saveKey('model'))) return end(IDLE)
    const result = await this.#api.agentModelTest().catch(unreachable)
    end({ phase: 'ended', result })
  }

  testSearch = async (): Promise<void> => {
    const provider = this.#state.config?.search.provider ?? 'nuv'
    if (provider === 'nuv') return
    // Identifies this test of the web search. When the user selects another provider meanwhile, the state
    // holds another object, and the result is ignored.
    const running = { ...RUNNING }
    const end = (searchProbe: AgentModelSettingsState['searchProbe']) => {
      if (this.#state.searchProbe === running) this.#set({ searchProbe })
    }
    this.#set({ searchProbe: running })
    if (!(await this.saveKey(provider))) return end(IDLE)
    const result = await this.#api.agentSearchTest(provider).catch(unreachable)
    end({ phase: 'ended', result })
  }

  async #save(ask: () => Promise<AgentModelConfigView>): Promise<boolean> {
    this.#set({ saveFailure: null })
    try {
      const config = await ask()
      const isOtherSource = config.source !== (this.#state.config?.source ?? 'nuv')
      this.#set({ config })
      if (isOtherSource) this.#onSourceChange()
      return true
    } catch (error) {
      console.error('[nuv-renderer] save agent model config failed', error)
      const isUnsealed = /encrypt|加密/.test(String(error))
      this.#set({ saveFailure: isUnsealed ? ENCRYPTION_UNAVAILABLE : '保存失败，请重试。' })
      return false
    }
  }

  #set(changed: Partial<AgentModelSettingsState>): void {
    this.#state = { ...this.#state, ...changed }
    for (const listener of this.#listeners) listener()
  }
}

/** Removes the saved texts from the drafts, except those that the user has changed meanwhile. */
function withoutSaved<Name extends string>(
  drafts: Partial<Record<Name, string>>,
  saved: Partial<Record<Name, string>>,
  names: readonly Name[],
): Partial<Record<Name, string>> {
  const done = names.filter(name => drafts[name] === saved[name])
  return { ...drafts, ...Object.fromEntries(done.map(name => [name, undefined])) }
}

const unreachable = () => ({ ok: false, reason: 'network' }) as const
