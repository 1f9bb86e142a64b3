import type { LanguageModel } from 'ai'
import type { AgentTool, Delegate, SubAgentRequest, SubAgentResult } from '../tools/tool'
import { type Agent, type AgentTask, runAgent } from './agent'
import type { AgentAnswer, AgentSource, AgentTurnCallbacks } from './turn'

const MAX_SUB_AGENT_DEPTH = 3
const MAX_CONCURRENT_SUB_AGENTS = 6
const SUB_AGENT_TIMEOUT_MS = 120_000
const CLOCK_MS = 1000

/**
 * Tools that change something. After such a call the agent may go on even if no window shows the conversation
 * any more, to finish what it has begun.
 */
const CHANGING_TOOLS = [
  ...['create_note', 'update_note', 'delete_note', 'update_app_settings', 'remember_context'],
  ...['edit', 'write', 'bash'],
]

export interface AgentTeamOptions {
  model: LanguageModel
  callbacks: AgentTurnCallbacks
  isAttended(): boolean
  isAsking(): boolean
  createTools(source: AgentSource, delegate: Delegate): AgentTool[]
}

/** The agents of one turn: the main agent, which talks to the user, and its sub-agents. */
export class AgentTeam {
  readonly #options: AgentTeamOptions
  readonly #callbacks: AgentTurnCallbacks
  #subAgentCount = 0
  #subAgentsAtWork = 0
  #changes = 0

  constructor(options: AgentTeamOptions) {
    this.#options = options
    const { callbacks } = options
    this.#callbacks = {
      ...callbacks,
      onToolEnd: event => {
        if (!event.isError && CHANGING_TOOLS.includes(event.toolName)) this.#changes++
        callbacks.onToolEnd?.(event)
      },
    }
  }

  /**
   * Runs the main agent. Resolves or rejects only when all its tools and sub-agents have ended, except for
   * tools that still hang a while after an abort.
   */
  answer(task: AgentTask, signal: AbortSignal): Promise<AgentAnswer | null> {
    return runAgent(
      this.#createAgent({ name: 'Nuv', depth: 0 }, () => true),
      task,
      signal,
    )
  }

  #createAgent(source: AgentSource, mayUse: (toolName: string) => boolean): Agent {
    const { model, isAttended, createTools } = this.#options
    let seenChanges = this.#changes
    const agent: Agent = {
      source,
      model,
      callbacks: this.#callbacks,
      mayGoOn: () => {
        const hasChanged = this.#changes > seenChanges
        seenChanges = this.#changes
        return isAttended() || hasChanged
      },
      tools: createTools(source, (request, signal) => this.#delegate(agent, request, signal)).filter(tool =>
        mayUse(tool.name),
      ),
    }
    return agent
  }

  async #delegate(parent: Agent, request: SubAgentRequest, signal: AbortSignal): Promise<SubAgentResult> {
    if (parent.source.depth >= MAX_SUB_AGENT_DEPTH) {
      return { ok: false, error: `Maximum sub-agent nesting depth (${MAX_SUB_AGENT_DEPTH}) reached` }
    }
    if (this.#subAgentsAtWork >= MAX_CONCURRENT_SUB_AGENTS) {
      return { ok: false, error: 'Too many concurrent sub-agents' }
    }

    const { task, context, allowedTools } = request
    const mayUse = (name: string) =>
      parent.tools.some(tool => tool.name === name) && (allowedTools?.includes(name) ?? true)
    const source = { name: `子 Agent ${++this.#subAgentCount}`, depth: parent.source.depth + 1 }
    const who = { agent: source.name, depth: source.depth }
    const prompt = context ? `${task}\n\n上下文：\n${context}` : task

    const time = new AbortController()
    let timeLeft = SUB_AGENT_TIMEOUT_MS
    // Pause the sub-agent's time limit while a question waits for the user's answer: a timeout could close
    // the question, and the sub-agent's work so far would be lost.
    const clock = setInterval(() => {
      if (!this.#options.isAsking()) timeLeft -= CLOCK_MS
      if (timeLeft <= 0) time.abort()
    }, CLOCK_MS)
    this.#subAgentsAtWork++
    try {
      const end = AbortSignal.any([signal, time.signal])
      const answer = await runAgent(this.#createAgent(source, mayUse), { prompt }, end)
      if (!answer?.finalText) return { ok: false, error: 'Sub-agent returned no result', ...who }
      return { ok: true, result: answer.finalText, ...who }
    } catch (error) {
      return { ok: false, error: reasonOf(error), ...who }
    } finally {
      clearInterval(clock)
      this.#subAgentsAtWork--
    }

    function reasonOf(error: unknown) {
      if (signal.aborted) return 'Sub-agent was cancelled'
      if (time.signal.aborted) return 'Sub-agent timed out'
      return error instanceof Error ? error.message : String(error)
    }
  }
}
