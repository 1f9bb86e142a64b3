import type { AccountResult } from '#shared/account/requests'
import {
  MAX_ADDITIONAL_CONTEXT_LENGTH,
  MAX_AGENT_MEMORY_LENGTH,
  MAX_STYLE_INFLUENCES_LENGTH,
} from '#shared/agent/limits'
import type {
  AgentMemoryUpdate,
  HomeAgentPromptContext,
  StyleProfile,
  StyleProfileUpdate,
} from '#shared/agent/records'
import type { DesktopApi } from '#shared/desktop-api'
import type { AgentModelSource } from '#shared/settings/vocabulary'
import { PersonalRecord, type PersonalRecordState, type PersonalRequest } from './personal-record'

type LoadState = PersonalRecordState<unknown>['loadState'] | 'unauthenticated'
type SaveState = PersonalRecordState<unknown>['saveState']

export interface PersonalizationState {
  /** Whose language model is in use: Nuvra's or the user's. Each has its own style profile and memory. */
  scope: AgentModelSource
  styleProfile: StyleProfileUpdate
  loadState: LoadState
  saveState: SaveState
  agentMemory: AgentMemoryUpdate
  memoryLoadState: LoadState
  memorySaveState: SaveState
}

export type PersonalizationApi = Pick<
  DesktopApi,
  | 'agentModelConfigGet'
  | 'getStyleProfile'
  | 'putStyleProfile'
  | 'agentByokGetStyleProfile'
  | 'agentByokPutStyleProfile'
  | 'agentGetMemory'
  | 'agentPutMemory'
  | 'agentDeleteMemory'
>

/** Translation keys of the error messages, by the request that has failed. */
const FAILURE_MESSAGES: Record<string, string> = {
  'get style profile': '加载个性化档案失败',
  'put style profile': '保存个性化档案失败',
  'get agent memory': '加载记忆失败',
  'put agent memory': '保存记忆失败',
  'delete agent memory': '清空记忆失败',
}

type FailureListener = (message: string, request: PersonalRequest) => void

/** The user's wishes for the agent's style, and its memory of the user, as the pages show and edit them. */
export class Personalization {
  readonly #api: PersonalizationApi
  readonly #listeners = new Set<() => void>()
  readonly #failureListeners = new Set<FailureListener>()
  #account: string | null = null
  #records = this.#createRecords('nuv')
  #state = this.#readRecords()

  constructor(api: PersonalizationApi) {
    this.#api = api
  }

  read = (): PersonalizationState => this.#state

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  onFailure(listener: FailureListener): () => void {
    this.#failureListeners.add(listener)
    return () => void this.#failureListeners.delete(listener)
  }

  /** Loads the style profile and the memory of an account. `null` means that the user is signed out. */
  open = (account: string | null): void => {
    if (account !== this.#account) {
      // Discards the previous user's unsaved edits, which must not be saved for the next one.
      this.#records.style.close()
      this.#records.memory.close()
      this.#account = account
      this.#start('nuv')
    }
    void this.refresh()
  }

  /** Loads the style profile and the memory that belong to the language model in use. */
  refresh = async (): Promise<void> => {
    const account = this.#account
    if (account === null) return
    this.#load()
    const source = await this.#api.agentModelConfigGet().then(
      config => config.source,
      () => 'nuv' as const,
    )
    if (account !== this.#account || source === this.#records.scope) return
    // The last edits belong to the previous language model: save them there before changing to the other.
    void this.flush()
    this.#start(source)
    this.#load()
  }

  setStyleInfluences = (text: string): void => this.#editStyle({ styleInfluences: text })
  setAdditionalContext = (text: string): void => this.#editStyle({ additionalContext: text })
  toggleStyleProfile = (): void => this.#editStyle({ isEnabled: !this.#state.styleProfile.isEnabled })

  setAgentMemory = (text: string): void => this.#editMemory({ memory: text })
  toggleAgentMemory = (): void => this.#editMemory({ isEnabled: !this.#state.agentMemory.isEnabled })

  clearAgentMemory = (): void => {
    const { scope, memory } = this.#records
    void memory.clear(async () => memoryOf(await this.#api.agentDeleteMemory(scope)))
  }

  /** Saves edits of the style profile and the memory now, without the usual delay. */
  flush = async (): Promise<void> => {
    const { style, memory } = this.#records
    await Promise.all([style.flush(), memory.flush()])
  }

  #editStyle(changed: Partial<StyleProfileUpdate>): void {
    this.#records.style.edit(styleOf({ ...this.#state.styleProfile, ...changed }))
  }

  #editMemory(changed: Partial<AgentMemoryUpdate>): void {
    this.#records.memory.edit(memoryOf({ ...this.#state.agentMemory, ...changed }))
  }

  /** Starts with an empty style profile and memory: those of one user or model must not reach another. */
  #start(scope: AgentModelSource): void {
    this.#records = this.#createRecords(scope)
    this.#tell()
  }

  #load(): void {
    void this.#records.style.load()
    void this.#records.memory.load()
  }

  #createRecords(scope: AgentModelSource) {
    const onChange = () => this.#tell()
    return {
      scope,
      style: new PersonalRecord<StyleProfileUpdate>({
        empty: { styleInfluences: '', additionalContext: '', isEnabled: true },
        load: async () =>
          readProfile(
            await (scope === 'byok' ? this.#api.agentByokGetStyleProfile() : this.#api.getStyleProfile()),
          ),
        save: async update =>
          readProfile(
            await (scope === 'byok'
              ? this.#api.agentByokPutStyleProfile(update)
              : this.#api.putStyleProfile(update)),
          ),
        onChange,
        onFailure: (request, error) => this.#tellFailure('style profile', request, error),
      }),
      memory: new PersonalRecord<AgentMemoryUpdate>({
        empty: { memory: '', isEnabled: true },
        load: async () => memoryOf(await this.#api.agentGetMemory(scope)),
        save: async update => memoryOf(await this.#api.agentPutMemory(update, scope)),
        onChange,
        onFailure: (request, error) => this.#tellFailure('agent memory', request, error),
      }),
    }
  }

  #readRecords(): PersonalizationState {
    const { scope } = this.#records
    const [style, memory] = [this.#records.style.state, this.#records.memory.state]
    const isSignedIn = this.#account !== null
    return {
      scope,
      styleProfile: style.value,
      loadState: isSignedIn ? style.loadState : 'unauthenticated',
      saveState: style.saveState,
      agentMemory: memory.value,
      memoryLoadState: isSignedIn ? memory.loadState : 'unauthenticated',
      memorySaveState: memory.saveState,
    }
  }

  #tell(): void {
    this.#state = this.#readRecords()
    for (const listener of this.#listeners) listener()
  }

  #tellFailure(record: 'style profile' | 'agent memory', request: PersonalRequest, error: unknown): void {
    console.error(`[nuv-renderer] ${request} ${record} failed`, error)
    const reason = error instanceof RefusedRequest && error.message
    const message = reason || FAILURE_MESSAGES[`${request} ${record}`]!
    for (const listener of this.#failureListeners) listener(message, request)
  }
}

/** A request for the style profile has failed. The message, unless it is empty, is shown to the user. */
class RefusedRequest extends Error {}

function readProfile(answer: AccountResult<{ profile: StyleProfile }>): StyleProfileUpdate {
  if (!answer.ok) throw new RefusedRequest(answer.message)
  return styleOf(answer.profile)
}

function styleOf({ styleInfluences, additionalContext, isEnabled }: StyleProfileUpdate): StyleProfileUpdate {
  return {
    styleInfluences: styleInfluences.slice(0, MAX_STYLE_INFLUENCES_LENGTH),
    additionalContext: additionalContext.slice(0, MAX_ADDITIONAL_CONTEXT_LENGTH),
    isEnabled,
  }
}

function memoryOf({ memory, isEnabled }: AgentMemoryUpdate): AgentMemoryUpdate {
  return { memory: memory.slice(0, MAX_AGENT_MEMORY_LENGTH), isEnabled }
}

/** What the agent is told about the user with each message. */
export function buildPersonalizationPayload({
  scope,
  styleProfile,
  agentMemory,
}: Pick<PersonalizationState, 'scope' | 'styleProfile' | 'agentMemory'>): HomeAgentPromptContext {
  return { source: scope, styleProfile, memory: agentMemory }
}
