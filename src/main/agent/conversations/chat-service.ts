import { randomUUID } from 'node:crypto'
import type { HomeAgentApprovalDecision, HomeAgentConversationRecord } from '#shared/agent/records'
import type { AgentSendMessageRequest, AgentTurnResult } from '#shared/agent/requests'
import type { HomeAgentPermissions } from '#shared/settings/schema'
import { endsWithin } from '../../base/ends-within'
import { ConversationConsent } from '../consent/conversation-consent'
import type { EmitAgentEvent } from '../events'
import type { AgentAppApi, AgentQuestion, AgentToolApi } from '../tools/environment'
import { type AgentAnswer, type AgentRuntime, type EarlierMessage, NuvVantuRuntimeError } from '../turn/turn'
import { AnnouncedRecords } from './announced-records'
import type { ConversationApi } from './conversation-api'
import { ConversationSync } from './conversation-sync'
import { earlierMessages } from './earlier-messages'
import { prepareTurn, type TurnSources } from './prepare-turn'
import { AgentQuestions } from './questions'
import { closeRun } from './reconcile'
import type { ConversationRecordStore } from './record-store'
import { TurnTimeline } from './timeline'

/**
 * A turn waits at most this long for the back end to store its answer. The user already has the answer and
 * wants to go on.
 */
const SENDING_AWAITED_MS = 2_000
/**
 * When the back end takes longer to load a conversation, the page gets the local record in the meantime.
 * Normally it gets the conversation only once, since a long one takes a while to reach it.
 */
const SHOW_STORED_AFTER_MS = 500

export interface AgentChatOptions extends TurnSources {
  records: ConversationRecordStore
  conversationApi: ConversationApi
  toolApi: AgentToolApi
  appApi: AgentAppApi
  runtime: AgentRuntime
  /** Reads from the settings which tools the agent may use. The `mode` of a message is ignored. */
  readPermissions(): Promise<HomeAgentPermissions>
  emit: EmitAgentEvent
  now?(): string
}

type Turn = AgentSendMessageRequest & {
  conversationId: string
  timeline: TurnTimeline
  signal: AbortSignal
}

interface RunningTurn extends Pick<Turn, 'timeline'> {
  abort(): void
  messageStored: Promise<unknown>
  result: Promise<AgentTurnResult>
}

/** Manages the conversations with the agent. In each of them, one turn at a time may run. */
export class AgentChatService {
  readonly questions: AgentQuestions
  readonly #options: AgentChatOptions
  readonly #records: AnnouncedRecords
  readonly #now: () => string
  readonly #sync: ConversationSync
  readonly #turns = new Map<string, RunningTurn>()
  /** Conversations whose local record is known to contain everything that the back end has. */
  readonly #synced = new Set<string>()
  readonly #consents = new Map<string, ConversationConsent>()
  #isDisposed = false

  constructor(options: AgentChatOptions) {
    const { records, conversationApi, emit, now = () => new Date().toISOString() } = options
    this.#options = options
    this.#now = now
    this.#sync = new ConversationSync({ records, api: conversationApi, now })
    this.#records = new AnnouncedRecords({ records, emit, now })
    this.questions = new AgentQuestions(this.#records, now)
  }

  async createConversation(): Promise<{ conversationId: string; record: HomeAgentConversationRecord }> {
    const { id: conversationId, title } = await this.#options.conversationApi.create()
    const updatedAt = this.#now()
    const record = { conversationId, title, items: [], lastServerSeq: 0, activeRun: false, updatedAt }
    await this.#options.records.write(record)
    this.#synced.add(conversationId)
    return { conversationId, record }
  }

  async loadConversation(conversationId: string): Promise<HomeAgentConversationRecord> {
    const turn = this.#turns.get(conversationId)
    await turn?.messageStored.catch(() => {})
    const running = this.isRunning(conversationId) && (await this.#records.read(conversationId))
    if (running) {
      turn?.timeline.repeatOpenTexts()
      return running
    }
    const opened = this.#open(conversationId)
    const isQuick = await endsWithin(SHOW_STORED_AFTER_MS, opened).catch(() => false)
    if (!isQuick) await this.#showStored(conversationId)
    return this.#records.markAsSent(await opened)
  }

  async deleteConversation(conversationId: string): Promise<void> {
    await this.stop(conversationId)
    await this.#options.conversationApi.delete(conversationId)
    await this.#options.records.delete(conversationId)
    this.#synced.delete(conversationId)
    this.#consents.delete(conversationId)
  }

  async renameConversation(conversationId: string, newTitle: string) {
    const { id, title, updatedAt } = await this.#options.conversationApi.rename(conversationId, newTitle)
    await this.#records.patch(conversationId, { title })
    return { id, title, updatedAt }
  }

  isRunning(conversationId: string): boolean {
    return this.#turns.has(conversationId)
  }

  /** Sends a message and resolves when the turn has ended. */
  async sendMessage(request: AgentSendMessageRequest): Promise<AgentTurnResult> {
    return (await this.startTurn(request)).result
  }

  /**
   * Starts a turn and resolves when the user's message is saved; the turn goes on afterwards. When this
   * rejects, the message wasn't saved.
   */
  async startTurn(request: AgentSendMessageRequest): Promise<Pick<RunningTurn, 'result'>> {
    this.#refuseWhenDisposed()
    const conversationId = request.conversationId ?? (await this.createConversation()).conversationId
    // Wait for the previous turn if it has shown its answer and only the back end still has to store it.
    const before = this.#turns.get(conversationId)
    if (before?.timeline.isFinished) await before.result
    this.#refuseWhenDisposed()
    if (this.isRunning(conversationId)) {
      throw new NuvVantuRuntimeError('该会话正在运行', 'conversation_busy')
    }
    this.questions.userReturned(conversationId)
    const { emit } = this.#options
    const controller = new AbortController()
    const timeline = new TurnTimeline({ conversationId, records: this.#records, emit, now: this.#now })
    const turn = { ...request, conversationId, timeline, signal: controller.signal }
    const messageStored = this.#storeMessage(turn)
    const result = messageStored
      .then(priorMessages => this.#runTurn(turn, priorMessages))
      .finally(() => this.#turns.delete(conversationId))
    // Prevent an unhandled rejection if the message can't be stored: the caller gets that error from
    // `messageStored`.
    result.catch(() => {})
    this.#turns.set(conversationId, { abort: () => controller.abort(), timeline, messageStored, result })
    await messageStored
    return { result }
  }

  /** Adds a message to the running turn. Resolves to false when no turn could take it. */
  async steer(conversationId: string, text: string): Promise<boolean> {
    this.#consents.get(conversationId)?.addUserMessage(text)
    return this.isRunning(conversationId) && this.#options.runtime.steer(conversationId, text)
  }

  /** Aborts the running turn and resolves when it has ended. */
  async stop(conversationId: string): Promise<void> {
    const turn = this.#turns.get(conversationId)
    turn?.abort()
    await turn?.result.catch(() => {})
  }

  /**
   * Ends the pending approval of a tool call. This version asks for none, but records written by other
   * versions may contain some.
   */
  endApproval(
    conversationId: string,
    approvalId: string,
    status: HomeAgentApprovalDecision | 'dismissed',
  ): Promise<void> {
    return this.#records.changeItems(conversationId, item =>
      item.role === 'approval' && item.id === approvalId && item.status === 'pending'
        ? { ...item, status }
        : item,
    )
  }

  /** Sends the state of all running turns to pages that have just begun to listen. */
  async replayActiveState(): Promise<void> {
    for (const [conversationId, { timeline }] of this.#turns) {
      const record = await this.#records.read(conversationId)
      if (record) this.#records.announce(record)
      timeline.repeatOpenTexts()
    }
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true
    await Promise.all([...this.#turns.keys()].map(id => this.stop(id)))
    await this.#options.records.flush()
    await this.#options.runtime.dispose()
  }

  #refuseWhenDisposed(): void {
    if (this.#isDisposed) throw new NuvVantuRuntimeError('Agent 已关闭', 'runtime_disposed')
  }

  /**
   * Shows the local record while the back end is slow or can't be reached. The user's last messages may exist
   * only there.
   */
  async #showStored(conversationId: string): Promise<void> {
    const stored = await this.#records.read(conversationId)
    if (stored) this.#records.announce(closeRun(stored, this.#now()))
  }

  async #open(conversationId: string): Promise<HomeAgentConversationRecord> {
    const record = await this.#sync.open(conversationId)
    this.#synced.add(conversationId)
    return record
  }

  /** Saves the user's message and returns the earlier messages. */
  async #storeMessage({ conversationId, text: content }: Turn): Promise<readonly EarlierMessage[]> {
    const opened = this.#synced.has(conversationId) && (await this.#records.read(conversationId))
    const priorMessages = earlierMessages(opened || (await this.#open(conversationId)))
    const message = { id: randomUUID(), role: 'user', content, createdAt: this.#now() } as const
    await this.#records.upsert(conversationId, message, { activeRun: true })
    return priorMessages
  }

  async #runTurn(turn: Turn, priorMessages: readonly EarlierMessage[]): Promise<AgentTurnResult> {
    const { conversationId, timeline, signal } = turn
    let answer: AgentAnswer | null = null
    let status: AgentTurnResult['status'] = 'done'
    try {
      answer = await this.#answer(turn, priorMessages)
      if (answer.brokenOffBy && !answer.finalText) status = 'cancelled'
    } catch (error) {
      const isCancelled = signal.aborted || codeOf(error) === 'aborted'
      status = isCancelled ? 'cancelled' : 'error'
      if (!isCancelled) this.#tellOfFailure(conversationId, error)
    }
    try {
      await timeline.finish(answer)
      if (answer?.finalText.trim()) {
        await endsWithin(SENDING_AWAITED_MS, this.#sendAnswers(conversationId))
      }
    } catch (error) {
      // The local record may be incomplete: load the conversation from the back end before the next turn.
      this.#synced.delete(conversationId)
      this.#tellOfFailure(conversationId, error)
    }
    return { conversationId, finalText: answer?.finalText ?? '', status }
  }

  /** Sends new answers to the back end. An answer that it doesn't take now is sent again later. */
  async #sendAnswers(conversationId: string): Promise<void> {
    try {
      const isWhole = await this.#sync.sendAnswers(conversationId)
      if (!isWhole) this.#synced.delete(conversationId)
    } catch (error) {
      this.#tellOfFailure(conversationId, error)
    }
  }

  async #answer(turn: Turn, priorMessages: readonly EarlierMessage[]): Promise<AgentAnswer> {
    const { conversationId, text: userPrompt, persona = 'bear', promptContext, signal, timeline } = turn
    const { runtime, toolApi, appApi, readPermissions } = this.#options
    const { memoryApi, ...prepared } = await prepareTurn(this.#options, persona, promptContext)
    const permissions = await readPermissions()
    const consent = this.#consents.get(conversationId) ?? new ConversationConsent()
    this.#consents.set(conversationId, consent)
    for (const { role, content } of priorMessages) if (role === 'user') consent.addUserMessage(content)
    consent.addUserMessage(userPrompt)
    const askUser = async (question: AgentQuestion) => {
      const outcome = await this.questions.ask(conversationId, question)
      if (outcome.kind === 'answered' && outcome.answer.type === 'custom')
        consent.addUserMessage(outcome.answer.value)
      return outcome
    }
    return runtime.runTurn({
      ...prepared,
      conversationId,
      userPrompt,
      priorMessages,
      signal,
      callbacks: timeline.callbacks,
      isAttended: () => this.questions.isAttended(conversationId),
      isAsking: () => this.questions.isAsking(conversationId),
      guardTools: (tools, source) => consent.guard(tools, source, { permissions, askUser }),
      tools: { toolApi, appApi, memoryApi, askUser },
    })
  }

  #tellOfFailure(conversationId: string, error: unknown): void {
    const message = error instanceof Error ? error.message : String(error)
    const retryAt = error instanceof NuvVantuRuntimeError ? error.retryAt : undefined
    this.#options.emit('agentError', { conversationId, code: codeOf(error) ?? 'unknown', message, retryAt })
  }
}

function codeOf(error: unknown): string | undefined {
  const code = error instanceof Error && 'code' in error ? error.code : undefined
  return typeof code === 'string' ? code : undefined
}
