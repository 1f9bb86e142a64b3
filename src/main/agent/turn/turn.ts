// One turn of a conversation, as the chat asks for it and hears of it.

import type { HomeAgentBreakOff } from '#shared/agent/records'
import type { PromptVariables } from '../model/prompt-variables'
import type { AgentModelRoute } from '../model/route'
import type { AgentToolEnvironment } from '../tools/environment'
import type { AgentTool } from '../tools/tool'

/** Who speaks or uses a tool: the agent that the user talks to has depth 0, those it delegates to more. */
export interface AgentSource {
  name: string
  depth: number
}

export interface AgentToolEvent {
  /** The same for all events of one call. */
  timelineId: string
  toolCallId: string
  toolName: string
  input: Record<string, unknown>
  source: AgentSource
}

interface ToolOutcome {
  resultText: string
  isError: boolean
  /** The user was asked, and hasn't allowed it. */
  isRefused?: boolean
}

export interface AgentTurnCallbacks {
  onTextDelta?(delta: string, source: AgentSource): void
  onReasoningDelta?(delta: string, source: AgentSource): void
  /** A message is complete, and another one follows, mostly after tools that it asks for. */
  onToolRoundComplete?(source: AgentSource): void
  onToolStart?(event: AgentToolEvent): void
  onToolUpdate?(event: AgentToolEvent & { partialText: string }): void
  onToolEnd?(event: AgentToolEvent & ToolOutcome): void
}

export interface AgentAnswer {
  /** Empty when a turn was broken off between two steps. */
  finalText: string
  brokenOffBy?: HomeAgentBreakOff
}

export interface FinishedMessage {
  role: 'user' | 'assistant'
  content: string
}

/** A note is ours: it tells what came of a turn that was broken off, and may hold words of strangers. */
export type EarlierMessage = FinishedMessage | { role: 'note'; content: string }

export interface AgentTurnRequest {
  conversationId: string
  userPrompt: string
  /** Oldest first. */
  priorMessages: readonly EarlierMessage[]
  signal: AbortSignal
  callbacks: AgentTurnCallbacks
  modelRoute: AgentModelRoute
  promptVariables: PromptVariables
  tools: AgentToolEnvironment
  /** False as soon as nobody looks at the conversation any more. */
  isAttended(): boolean
  /** While the user has a question before them. */
  isAsking(): boolean
  /** Leaves out what no agent of this turn may use, and lets the others ask their user first where they have to. */
  guardTools(tools: readonly AgentTool[], source: AgentSource): AgentTool[]
}

/** What the chat needs of whoever runs the turns. */
export interface AgentRuntime {
  /** Settles when nothing of the turn runs any more, also after its signal was aborted. */
  runTurn(request: AgentTurnRequest): Promise<AgentAnswer>
  /** False when nothing runs that could take the text. */
  steer(conversationId: string, text: string): Promise<boolean>
  /** Settles when no turn runs any more; it begins no other. */
  dispose(): Promise<void>
}

/** Its code tells pages what went wrong. */
export class NuvVantuRuntimeError extends Error {
  override readonly name = 'NuvVantuRuntimeError'
  readonly code: string
  /** In milliseconds, where the model's service wants to be left alone till then. */
  retryAt?: number

  constructor(message: string, code = 'vantu_runtime_error') {
    super(message)
    this.code = code
  }
}
