import { type LanguageModelV3, UnsupportedFunctionalityError } from '@ai-sdk/provider'
import type { AgentFetch } from './agent-fetch'
import { streamBackendChat } from './backend-chat'
import { streamByokChat } from './own-key-chat'
import type { PromptVariables } from './prompt-variables'
import type { AgentModelRoute } from './route'

export interface TurnModelOptions {
  route: AgentModelRoute
  promptVariables: PromptVariables
  agentFetch: AgentFetch
}

/**
 * Creates the model that answers one turn. The caller's system messages are replaced by the agent's own
 * prompt. Requests with the user's own key are repeated where that can help. The model fails with
 * `NuvVantuRuntimeError`, or with the abort error of an aborted request.
 */
export function createTurnModel({ route, promptVariables, agentFetch }: TurnModelOptions): LanguageModelV3 {
  const isOwnKey = route.kind === 'byok'
  return {
    specificationVersion: 'v3',
    provider: isOwnKey ? 'nuv-byok' : 'nuv-home-agent',
    modelId: isOwnKey ? route.model : 'chat-agent',
    supportedUrls: {},
    doStream: options =>
      isOwnKey ? streamByokChat(route, options) : streamBackendChat(agentFetch, promptVariables, options),
    async doGenerate() {
      throw new UnsupportedFunctionalityError({ functionality: 'an answer in one piece' })
    },
  }
}
