import type { LanguageModel } from 'ai'
import type { AgentToolEnvironment } from '../tools/environment'
import type { AgentTool, Delegate } from '../tools/tool'
import { createWorkspaceTools } from '../workspace/workspace-tools'
import { AgentTeam } from './agent-team'
import { userMessage } from './model-dialogue'
import {
  type AgentAnswer,
  type AgentRuntime,
  type AgentSource,
  type AgentTurnRequest,
  NuvVantuRuntimeError,
} from './turn'

export interface AgentRuntimeOptions {
  createModel(turn: Pick<AgentTurnRequest, 'modelRoute' | 'promptVariables'>): LanguageModel
  buildTools(agent: {
    environment: AgentToolEnvironment
    source: AgentSource
    delegate: Delegate
  }): AgentTool[]
  /** Folder of the user's files, in which relative paths start. */
  workspaceDir: string
}

interface RunningTurn {
  controller: AbortController
  /** Messages that the user adds while the turn is running. */
  steering: string[]
  answer: Promise<AgentAnswer | null>
}

/**
 * Runs the turns of all conversations, one at a time in each. When a turn has ended, its tools and sub-agents
 * have ended as well, except tools that still hang a few seconds after an abort.
 */
export class AgentRuntimeHost implements AgentRuntime {
  readonly #options: AgentRuntimeOptions
  readonly #workspaceTools: AgentTool[]
  readonly #turns = new Map<string, RunningTurn>()
  #isDisposed = false

  constructor(options: AgentRuntimeOptions) {
    this.#options = options
    this.#workspaceTools = createWorkspaceTools(options.workspaceDir)
  }

  async runTurn(request: AgentTurnRequest): Promise<AgentAnswer> {
    const { conversationId, signal } = request
    if (this.#isDisposed) throw new NuvVantuRuntimeError('Agent 已关闭', 'runtime_disposed')
    if (signal.aborted) throw cancelled()
    if (this.#turns.has(conversationId)) {
      throw new NuvVantuRuntimeError('该会话正在运行', 'conversation_busy')
    }

    const controller = new AbortController()
    const steering: string[] = []
    const answer = this.#answer(request, steering, controller.signal)
    this.#turns.set(conversationId, { controller, steering, answer })
    const stop = () => controller.abort()
    signal.addEventListener('abort', stop)
    try {
      const given = await answer
      if (!given) throw new NuvVantuRuntimeError('Vantu 没有返回 assistant 消息', 'empty_response')
      return given
    } catch (error) {
      throw controller.signal.aborted ? cancelled() : error
    } finally {
      signal.removeEventListener('abort', stop)
      this.#turns.delete(conversationId)
    }
  }

  async #answer(
    request: AgentTurnRequest,
    steering: string[],
    signal: AbortSignal,
  ): Promise<AgentAnswer | null> {
    const { priorMessages, userPrompt, callbacks, isAttended, isAsking, tools, guardTools } = request
    const team = new AgentTeam({
      model: this.#options.createModel(request),
      callbacks,
      isAttended,
      isAsking,
      createTools: (source, delegate) =>
        guardTools(
          [...this.#options.buildTools({ environment: tools, source, delegate }), ...this.#workspaceTools],
          source,
        ),
    })
    const earlier = priorMessages.map(({ role, content }) =>
      // The application's notes for the model become messages of the user: models know no role for them.
      role === 'note' ? userMessage(content) : { role, content },
    )
    return team.answer({ earlier, prompt: userPrompt, steering }, signal)
  }

  async steer(conversationId: string, text: string): Promise<boolean> {
    const turn = this.#turns.get(conversationId)
    const addition = text.trim()
    if (!turn || !addition) return false
    turn.steering.push(addition)
    return true
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true
    const turns = [...this.#turns.values()]
    for (const { controller } of turns) controller.abort()
    await Promise.allSettled(turns.map(({ answer }) => answer))
  }
}

const cancelled = () => new NuvVantuRuntimeError('请求已取消', 'aborted')
