import type { ReasoningEffortLevel } from '#shared/settings/vocabulary'

/** Which model answers a turn: the back end's, or one that the user reaches with a key of their own. */
export type AgentModelRoute = { kind: 'nuv' } | OwnKeyRoute

export interface OwnKeyRoute {
  kind: 'byok'
  baseUrl: string
  model: string
  reasoningEffort: ReasoningEffortLevel
  apiKey: string
  /** The back end has one of its own. */
  systemPrompt?: string
  fetch?: typeof fetch
}
