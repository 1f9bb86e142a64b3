import type { z } from 'zod'

/** A tool as the model is offered it. What it throws is written for the model, which reads it as the result. */
export interface AgentTool<Input = unknown> extends AgentToolDefinition<Input> {
  name: string
}

export interface AgentToolDefinition<Input = unknown> {
  /** For the model. */
  description: string
  parameters: z.ZodType<Input>
  /** Calls of the same message run together only where all of them are parallel; the others wait their turn. */
  executionMode?: 'sequential' | 'parallel'
  /** For the user, who is asked before it runs: all that it would do. Null when that is nothing. */
  describe?(input: Input): CallDescription | null | Promise<CallDescription | null>
  execute(input: Input, call: AgentToolCall): Promise<unknown>
}

/** In the user's language. */
export interface CallDescription {
  /** Whether it may. */
  question: string
  /** What it is about, in a line. */
  about?: string
  /** Word for word. */
  details: string
  /** What else is allowed by who allows it for the whole conversation. */
  scope: string
}

/** The user's word on a call, and not text that the tool has brought. */
export class RefusedByUser extends Error {
  override readonly name = 'RefusedByUser'

  constructor() {
    super(
      'Not done: this needs the consent of the user, and they did not give it. Do not try to reach the same in another way. Go on with what else they asked for, or tell them what you could not do.',
    )
  }
}

/** Lets the parameters say what type `execute` takes. */
export const defineTool = <Input>(tool: AgentToolDefinition<Input>): AgentToolDefinition => tool

export interface AgentToolCall {
  id: string
  signal: AbortSignal
  /** Tells of a result that is still growing. */
  onUpdate?(partialText: string): void
}

/** What an agent hands to another one. */
export interface SubAgentRequest {
  task: string
  context?: string
  /** Fewer tools than its own; more it can't give. */
  allowedTools?: string[]
}

export type SubAgentResult =
  | { ok: true; agent: string; depth: number; result: string }
  | { ok: false; error: string; agent?: string; depth?: number }

export type Delegate = (request: SubAgentRequest, signal: AbortSignal) => Promise<SubAgentResult>
