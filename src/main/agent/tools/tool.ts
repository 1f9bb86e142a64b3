import type { z } from 'zod'

/** A tool as the model is offered it. What it throws is written for the model, which reads it as the result. */
export interface AgentTool<Input = unknown> extends AgentToolDefinition<Input> {
  name: string
}

export interface AgentToolDefinition<Input = unknown> {
  /** For people. */
  label: string
  /** For the model. */
  description: string
  parameters: z.ZodType<Input>
  /** Calls of the same message run together only where all of them are parallel; the others wait their turn. */
  executionMode?: 'sequential' | 'parallel'
  execute(input: Input, call: AgentToolCall): Promise<unknown>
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
