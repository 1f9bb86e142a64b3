import type { ModelServer } from './model/model-server'

/** What the back end allows and how it behaves. Tests change these settings while it runs. */
export type BackendSettings = {
  /** Whether a new account works at once, or only after its user has opened the link in a mail. */
  verification: 'at-once' | 'by-mail'
  /**
   * Whether registering, and requesting another mail for it, needs a safety check against robots. The local
   * back end doesn't need it, since only its own user can reach it.
   */
  hasSafetyCheck: boolean
  accessTokenSeconds: number
  speechTokenSeconds: number
  /**
   * Longest dictation that is accepted. `null`: limited only by memory and disk. Only a service for many
   * people needs a limit.
   */
  longestDictationSeconds: number | null
  /** How long a speech stream that was opened in advance waits for its dictation before it is closed. */
  warmClaimSeconds: number
  offersChannel: boolean
  offersScenes: boolean
  /** Ids of speech scenes (subjects of dictations, such as medicine) that are no longer offered. */
  withdrawnScenes: string[]
  phraseLimit: number
  /** The newest version of the application. `null` makes the application ask the update host instead. */
  release: Release | null
  /** Servers on which the user may have a language model, the preferred one first. */
  modelServers: ModelServer[]
  polishDelayMs: number
  polishFailure: { status: number; code: string; message: string } | null
  /** For tests: breaks the speech connection between the end of the speech and the polish. */
  tearAfterStop: boolean
  /** For tests: the agent's next answers. The user's own language model answers all other requests. */
  agentReplies: AgentReply[]
}

/** An answer of the agent that no language model has written: thoughts, text and tool calls. */
export type AgentReply = {
  /**
   * Reserves this answer for a request whose last message contains these words: agents that work side by side
   * send their requests in any order.
   */
  to?: string
  reasoning?: string
  text?: string
  toolCalls?: { name: string; arguments: object }[]
  /** Whether the answer stops after its text, without ending, until the client disconnects. */
  hangs?: boolean
}

export type Release = {
  latest_version: string
  min_supported_version: string
  force_upgrade: boolean
  download_url: string
  release_notes: string
}

export const defaultSettings: BackendSettings = {
  verification: 'at-once',
  hasSafetyCheck: false,
  accessTokenSeconds: 3600,
  speechTokenSeconds: 300,
  longestDictationSeconds: null,
  warmClaimSeconds: 120,
  offersChannel: false,
  offersScenes: false,
  withdrawnScenes: [],
  phraseLimit: 5000,
  release: null,
  modelServers: [],
  polishDelayMs: 0,
  polishFailure: null,
  tearAfterStop: false,
  agentReplies: [],
}
