import type { HomeAgentPromptContext } from '#shared/agent/records'
import type { NuvPersona } from '#shared/settings/vocabulary'
import { buildByokSystemPrompt } from '../model/own-key-prompt'
import { buildPromptVariables } from '../model/prompt-variables'
import type { AgentModelRoute } from '../model/route'
import { AgentModelConfigError, type AgentModelConfigStore } from '../settings/model-config-store'
import type { ByokPersonalizationStore } from '../settings/personalization-store'
import { AgentSecretError } from '../settings/sealed-secret'
import type { AgentMemoryApi } from '../tools/environment'
import { type AgentTurnRequest, NuvVantuRuntimeError } from '../turn/turn'

export interface TurnSources {
  modelConfig: Pick<AgentModelConfigStore, 'getSource' | 'resolveModelRoute'>
  /** The agent's memory of the user at the back end. */
  memoryApi: AgentMemoryApi
  /**
   * Memory and style profile for models that the user reaches with their own key. They are never sent to the
   * back end.
   */
  personalization: ByokPersonalizationStore
  /** Sends requests to model providers other than the back end. */
  directFetch: typeof fetch
}

export type PreparedTurn = Pick<AgentTurnRequest, 'modelRoute' | 'promptVariables'> & {
  memoryApi: AgentMemoryApi
}

export async function prepareTurn(
  { modelConfig, memoryApi, personalization, directFetch }: TurnSources,
  persona: NuvPersona,
  promptContext: HomeAgentPromptContext = {},
): Promise<PreparedTurn> {
  const route = await modelConfig.resolveModelRoute().catch(asTurnFailure)
  if (route.kind === 'nuv') {
    // Drop the memory and style that a page sends for the user's own models: the back end must not get them.
    const context = promptContext.source === 'byok' ? undefined : promptContext
    return { modelRoute: route, promptVariables: buildPromptVariables(persona, context), memoryApi }
  }
  const { styleProfile, memory } = await personalization.read()
  const promptVariables = buildPromptVariables(persona, { source: 'byok', styleProfile, memory })
  const systemPrompt = buildByokSystemPrompt({
    variables: promptVariables,
    personalization: { styleProfile, memory },
    now: new Date(),
  })
  return {
    modelRoute: { ...route, systemPrompt, fetch: directFetch },
    promptVariables,
    memoryApi: personalization,
  }
}

function asTurnFailure(error: unknown): AgentModelRoute {
  if (error instanceof AgentModelConfigError) {
    throw new NuvVantuRuntimeError(error.message, 'byok_not_configured')
  }
  if (error instanceof AgentSecretError) throw new NuvVantuRuntimeError(error.message, 'byok_key_unavailable')
  throw error
}
