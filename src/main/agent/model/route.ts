import type { ReasoningEffortLevel } from '#shared/settings/vocabulary'

/** The model that answers a turn: the back end's, or one that the user reaches with their own key. */
export type AgentModelRoute = { kind: 'nuv' } | OwnKeyRoute

export interface OwnKeyRoute {
  kind: 'byok'
  baseUrl: string
  model: string
  reasoningEffort: ReasoningEffortLevel
  apiKey: string
  /** The system prompt. Only these models need one from the application: the back end has its own. */
  systemPrompt?: string
  fetch?: typeof fetch
}
