import type {
  AgentModelSource,
  OwnSearchProvider,
  ReasoningEffortLevel,
  SearchProviderId,
} from '../settings/vocabulary'

/** A stored API key as pages see it: masked. */
export type StoredKeyView = { configured: true; masked: string } | { configured: false; masked: null }

export interface AgentModelConfigView {
  source: AgentModelSource
  byok: { baseUrl: string; model: string; reasoningEffort: ReasoningEffortLevel; key: StoredKeyView }
  search: { provider: SearchProviderId; keys: Record<OwnSearchProvider, StoredKeyView> }
  /** Whether the system can encrypt API keys. Without that, none can be saved. */
  encryptionAvailable: boolean
}

export type AgentProbeFailureReason =
  | 'missing_key'
  | 'missing_model'
  | 'invalid_url'
  | 'encryption_unavailable'
  | 'timeout'
  | 'network'
  | 'unauthorized'
  | 'forbidden'
  | 'not_found'
  | 'model_not_found'
  | 'quota_exceeded'
  | 'rate_limited'
  | 'tools_unsupported'
  | 'bad_request'
  | 'server_error'
  | 'invalid_response'

export interface AgentProbeFailure {
  ok: false
  reason: AgentProbeFailureReason
  /** HTTP status of the model's or search service's server, if it answered. */
  status?: number
  detail?: string
}

export type AgentModelProbeResult = { ok: true; latencyMs: number; toolCalls: boolean } | AgentProbeFailure
export type AgentSearchProbeResult = { ok: true; latencyMs: number; resultCount: number } | AgentProbeFailure
