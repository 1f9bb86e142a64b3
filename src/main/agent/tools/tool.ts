import type { z } from 'zod'

/**
 * A tool that the model can call. The messages of its errors are written for the model, which gets them as
 * the result.
 */
export interface AgentTool<Input = unknown> extends AgentToolDefinition<Input> {
  name: string
}

export interface AgentToolDefinition<Input = unknown> {
  /** Tells the model what the tool does. */
  description: string
  parameters: z.ZodType<Input>
  /**
   * Consecutive calls of `parallel` tools in a message run at the same time. All others run one after
   * another.
   */
  executionMode?: 'sequential' | 'parallel'
  /**
   * Describes everything that a call would do, for the question to the user before it runs. `null` when it
   * would change nothing.
   */
  describe?(input: Input): CallDescription | null | Promise<CallDescription | null>
  execute(input: Input, call: AgentToolCall): Promise<unknown>
}

/** Texts of the question whether the agent may make a call, in the user's language. */
export interface CallDescription {
  /** Asks the user whether the agent may make the call. */
  question: string
  /** Tells the user in one line what the tool call leads to. */
  about?: string
  /** What the call is about, in full, such as a command or the title of a note. */
  details: string
  /** What the user would allow for the whole conversation, such as changes of any file. */
  scope: string
}

/**
 * Thrown when the user hasn't allowed a call. Its message is the user's decision, so it isn't marked as
 * untrusted content of a tool.
 */
export class RefusedByUser extends Error {
  override readonly name = 'RefusedByUser'

  constructor() {
    super(
      'Not done: this needs the consent of the user, and they did not give it. Do not try to reach the same in another way. Go on with what else they asked for, or tell them what you could not do.',
    )
  }
}

/** Lets TypeScript infer the input type of `execute` from `parameters`. */
export const defineTool = <Input>(tool: AgentToolDefinition<Input>): AgentToolDefinition => tool

export interface AgentToolCall {
  id: string
  signal: AbortSignal
  /** Called with the result so far while the tool is running. */
  onUpdate?(partialText: string): void
}

/** A task that an agent delegates to a sub-agent. */
export interface SubAgentRequest {
  task: string
  context?: string
  /** Restricts the tools of the sub-agent, which never has more than the agent that delegates. */
  allowedTools?: string[]
}

export type SubAgentResult =
  | { ok: true; agent: string; depth: number; result: string }
  | { ok: false; error: string; agent?: string; depth?: number }

export type Delegate = (request: SubAgentRequest, signal: AbortSignal) => Promise<SubAgentResult>
