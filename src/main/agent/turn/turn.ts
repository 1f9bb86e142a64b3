// Types for a turn of a conversation: its request, its events and its answer.

import type { HomeAgentBreakOff } from '#shared/agent/records'
import type { PromptVariables } from '../model/prompt-variables'
import type { AgentModelRoute } from '../model/route'
import type { AgentToolEnvironment } from '../tools/environment'
import type { AgentTool } from '../tools/tool'

/**
 * The agent that writes text or uses a tool. The main agent, which talks to the user, has depth 0; its
 * sub-agents have a higher one.
 */
export interface AgentSource {
  name: string
  depth: number
}

export interface AgentToolEvent {
  /** Id of the tool call's item in the conversation, the same in all events of the call. */
  timelineId: string
  toolCallId: string
  toolName: string
  input: Record<string, unknown>
  source: AgentSource
}

interface ToolOutcome {
  resultText: string
  isError: boolean
  /** The user hasn't allowed the tool call. */
  isRefused?: boolean
}

export interface AgentTurnCallbacks {
  onTextDelta?(delta: string, source: AgentSource): void
  onReasoningDelta?(delta: string, source: AgentSource): void
  /** Called when a message of the model is complete but isn't the answer, mostly because it calls tools. */
  onToolRoundComplete?(source: AgentSource): void
  onToolStart?(event: AgentToolEvent): void
  onToolUpdate?(event: AgentToolEvent & { partialText: string }): void
  onToolEnd?(event: AgentToolEvent & ToolOutcome): void
}

export interface AgentAnswer {
  /** Text of the answer; empty when the turn was broken off before the model gave one. */
  finalText: string
  brokenOffBy?: HomeAgentBreakOff
}

export interface FinishedMessage {
  role: 'user' | 'assistant'
  content: string
}

/**
 * The application writes a note to tell the model what an interrupted turn has done, or which option the user
 * has chosen in it. It may contain text by strangers.
 */
export type EarlierMessage = FinishedMessage | { role: 'note'; content: string }

export interface AgentTurnRequest {
  conversationId: string
  userPrompt: string
  /** Earlier messages of the conversation, oldest first. */
  priorMessages: readonly EarlierMessage[]
  signal: AbortSignal
  callbacks: AgentTurnCallbacks
  modelRoute: AgentModelRoute
  promptVariables: PromptVariables
  tools: AgentToolEnvironment
  /** Returns false when no window shows the conversation any more. */
  isAttended(): boolean
  /** Returns true while a question is waiting for the user's answer. */
  isAsking(): boolean
  /**
   * Removes tools that the agents of this turn may not use. The others ask for the user's consent where that
   * is needed.
   */
  guardTools(tools: readonly AgentTool[], source: AgentSource): AgentTool[]
}

/** Runs turns of the agent for the chat service. */
export interface AgentRuntime {
  /**
   * Resolves or rejects when the turn's tools and sub-agents have ended. After an abort, it waits for them
   * for a few seconds at most.
   */
  runTurn(request: AgentTurnRequest): Promise<AgentAnswer>
  /**
   * Adds a message to the running turn. Resolves to false when no turn is running or the message is empty.
   */
  steer(conversationId: string, text: string): Promise<boolean>
  /** Aborts all turns and refuses new ones. Resolves when no turn is running any more. */
  dispose(): Promise<void>
}

/** An error whose code tells pages what went wrong. */
export class NuvVantuRuntimeError extends Error {
  override readonly name = 'NuvVantuRuntimeError'
  readonly code: string
  /** Time in milliseconds until which the model's service wants no further request. */
  retryAt?: number

  constructor(message: string, code = 'vantu_runtime_error') {
    super(message)
    this.code = code
  }
}
