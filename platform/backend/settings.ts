import type { ModelServer } from './model/model-server'

/** What the back end allows and how it behaves. Tests change it while it runs. */
export type BackendSettings = {
  /** A new account works at once, or only after the link in its mail was opened. */
  verification: 'at-once' | 'by-mail'
  /** Whoever registers has to pass the safety check. Only its user reaches a back end on the own computer. */
  hasSafetyCheck: boolean
  accessTokenSeconds: number
  refreshTokenSeconds: number
  speechTokenSeconds: number
  /** Null: as long as memory and disk allow. Only a service for many people has to set one. */
  longestDictationSeconds: number | null
  /** How long a stream that was opened ahead of its dictation can be claimed. */
  warmClaimSeconds: number
  offersChannel: boolean
  offersScenes: boolean
  /** Scenes that there were once. */
  withdrawnScenes: string[]
  phraseLimit: number
  /** Without it the application asks the update host which version is the newest. */
  release: Release | null
  /** Where the user may have a language model. */
  modelServers: ModelServer[]
  polishDelayMs: number
  polishFailure: { status: number; code: string; message: string } | null
  /** Tears the speech connection down when the text is due. */
  tearAfterStop: boolean
  /** The next answers of the agent's model. Without any it says that there is none. */
  agentReplies: AgentReply[]
}

/** One answer of the agent's model, which may think, write and call tools. */
export type AgentReply = {
  /** Kept for a request whose last message holds these words: agents that work side by side ask in any order. */
  to?: string
  reasoning?: string
  text?: string
  toolCalls?: { name: string; arguments: object }[]
  /** Breaks off after its text and says nothing more until the caller hangs up. */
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
  refreshTokenSeconds: 60 * 24 * 3600,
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
