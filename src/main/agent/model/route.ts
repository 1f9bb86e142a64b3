import type { ReasoningEffortLevel } from '#shared/settings/vocabulary'

/** The model that answers a turn: the back end's, or one that the user reaches with their own key. */
export type AgentModelRoute = { kind: 'nuv' } | OwnKeyRoute

export interface OwnKeyRoute {
  kind: 'byok'
  baseUrl: string
  model: string
  reasoningEffort: ReasoningEffortLevel
  apiKey: string
  /** System prompt for the user's own model. The back end writes the prompt for its models itself. */
  systemPrompt?: string
  fetch?: typeof fetch
}
