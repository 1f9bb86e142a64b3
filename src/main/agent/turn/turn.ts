// One turn of a conversation, as the chat asks for it and hears of it.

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

export interface AgentTurnCallbacks {
  onTextDelta?(delta: string, source: AgentSource): void
  onReasoningDelta?(delta: string, source: AgentSource): void
  /** A message is complete, and another one follows, mostly after tools that it asks for. */
  onToolRoundComplete?(source: AgentSource): void
  onToolStart?(event: AgentToolEvent): void
  onToolUpdate?(event: AgentToolEvent & { partialText: string }): void
  onToolEnd?(event: AgentToolEvent & { resultText: string; isError: boolean }): void
}

export interface FinishedMessage {
  role: 'user' | 'assistant'
  content: string
}

export interface AgentTurnRequest {
  conversationId: string
  userPrompt: string
  /** Oldest first. */
  priorMessages: readonly FinishedMessage[]
  signal: AbortSignal
  callbacks: AgentTurnCallbacks
  modelRoute: AgentModelRoute
  promptVariables: PromptVariables
  tools: AgentToolEnvironment
  /** Leaves out what no agent of this turn may use, and lets the others ask their user first where they have to. */
  guardTools(tools: readonly AgentTool[], source: AgentSource): AgentTool[]
}

/** What the chat needs of whoever runs the turns. */
export interface AgentRuntime {
  /** Settles when nothing of the turn runs any more, also after its signal was aborted. */
  runTurn(request: AgentTurnRequest): Promise<{ finalText: string }>
  /** False when nothing runs that could take the text. */
  steer(conversationId: string, text: string): Promise<boolean>
  /** Settles when no turn runs any more; it begins no other. */
  dispose(): Promise<void>
}

/** Its code tells pages what went wrong. */
export class NuvVantuRuntimeError extends Error {
  override readonly name = 'NuvVantuRuntimeError'
  readonly code: string

  constructor(message: string, code = 'vantu_runtime_error') {
    super(message)
    this.code = code
  }
}
