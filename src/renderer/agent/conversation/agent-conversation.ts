import type {
  HomeAgentConversationRecord,
  HomeAgentIntegration,
  HomeAgentTimelineItem,
} from '#shared/agent/records'
import type { AgentSendMessageRequest } from '#shared/agent/requests'
import type { PageEvents } from '#shared/ipc/messages'
import type { PageApi } from '../../base/bridge/desktop-api'
import type { AgentConversationController, AgentConversationState } from './controller'

export type AgentConversationApi = Pick<
  PageApi,
  Extract<keyof PageApi, `agent${string}` | `onAgent${string}`>
>

const NOTHING_OPEN = {
  activeConversationId: null,
  record: null,
  streamDeltas: new Map<string, string>(),
  sending: false,
  error: null,
} satisfies Partial<AgentConversationState>

const UNREACHED_INTEGRATIONS: HomeAgentIntegration[] = (
  [
    ['notion', 'Notion'],
    ['gmail', 'Gmail'],
    ['google_calendar', 'Google Calendar'],
  ] as const
).map(([id, label]) => ({ id, label, configured: false, connected: false, status: 'error' }))

type Message = Omit<AgentSendMessageRequest, 'conversationId'>

/**
 * The agent's conversations as a page shows them: the open one, and the list of all. Several conversations
 * can have running turns at once. Events of those that the page doesn't show are ignored.
 */
export class AgentConversation {
  readonly #api: AgentConversationApi
  readonly #listeners = new Set<() => void>()
  #controller: AgentConversationController
  /** The message from this page whose turn the page waits for. `null` when it waits for none. */
  #sent: Message | null = null
  readonly #leftIds = new Set<string>()
  /** First messages of conversations that the user left before the main process had created them. */
  readonly #leftFirstMessages = new Set<Message>()
  #listRequests = 0

  constructor(api: AgentConversationApi) {
    this.#api = api
    this.#controller = { ...NOTHING_OPEN, conversations: [], integrations: [], ...this.#operations() }
  }

  /** Returns the conversations and the functions that change them, as a new object after each change. */
  read = (): AgentConversationController => this.#controller

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Subscribes to the agent's events. The returned function unsubscribes. */
  follow(): () => void {
    const subscriptions = [
      this.#api.onAgentConversationChanged(change => this.#takeChange(change)),
      this.#api.onAgentStreamDelta(delta => this.#takeDelta(delta)),
      this.#api.onAgentError(error => {
        if (!error.conversationId || this.#isShown(error.conversationId)) this.#change({ error })
      }),
    ]
    // Requests the state of turns that began before the page was loaded.
    this.#api.agentReplayActiveState().catch(() => {})
    void this.#refreshIntegrations()
    return () => subscriptions.forEach(unsubscribe => void unsubscribe())
  }

  #change(changed: Partial<AgentConversationState>): void {
    this.#controller = { ...this.#controller, ...changed }
    for (const listener of this.#listeners) listener()
  }

  #operations(): Omit<AgentConversationController, keyof AgentConversationState> {
    const api = this.#api
    return {
      send: (text, mode, persona, promptContext) =>
        this.#send({ text: text.trim(), mode, persona, promptContext }),
      stop: () => this.#stop(this.#controller.activeConversationId),
      openConversation: id => this.#open(id),
      startNew: () => this.#startNew(),
      leaveConversation: () => this.#leave(),
      removeConversation: id => this.#remove(id),
      renameConversation: (id, title) => this.#rename(id, title.trim()),
      refreshConversations: () => this.#refreshConversations(),
      refreshIntegrations: () => this.#refreshIntegrations(),
      clearError: () => this.#change({ error: null }),

      updateControls: async agentMode => {
        await this.#askOfOpen('controls_failed', open => api.agentUpdateControls({ ...open, agentMode }))
      },
      submitFeedback: async (itemId, rating, content) => {
        if (!content.trim()) return null
        const feedback = { itemId, rating, content }
        return this.#askOfOpen('feedback_failed', open => api.agentSubmitFeedback({ ...open, ...feedback }))
      },
      approveTool: async (approvalId, decision) => {
        const approval = { approvalId, decision }
        await this.#askOfOpen('approval_failed', open => api.agentApproveTool({ ...open, ...approval }))
      },
      dismissApproval: async approvalId => {
        await this.#askOfOpen('approval_failed', open => api.agentDismissApproval({ ...open, approvalId }))
      },
      answerInteraction: async (interactionId, answer) => {
        const answered = { interactionId, answer }
        await this.#askOfOpen('interaction_failed', open =>
          api.agentAnswerInteraction({ ...open, ...answered }),
        )
      },
      dismissInteraction: async interactionId => {
        await this.#askOfOpen('interaction_failed', open =>
          api.agentDismissInteraction({ ...open, interactionId }),
        )
      },
    }
  }

  // Handles events from the main process: changed conversations and arriving text.

  /**
   * True for the open conversation. While none is open, true for any that the user hasn't left: the page then
   * opens the first one with news.
   */
  #isShown(conversationId: string): boolean {
    const { activeConversationId } = this.#controller
    return activeConversationId === null
      ? !this.#leftIds.has(conversationId)
      : activeConversationId === conversationId
  }

  #takeChange({ conversationId, record, unchanged = 0 }: PageEvents['agentConversationChanged']): void {
    const held = this.#controller.record
    const before = held?.conversationId === conversationId ? held.items.slice(0, unchanged) : []
    if (before.length === unchanged) this.#takeRecord({ ...record, items: [...before, ...record.items] })
    else if (this.#isShown(conversationId)) void this.#load(conversationId)
  }

  #takeRecord(record: HomeAgentConversationRecord): void {
    const { conversationId } = record
    if (!this.#isShown(conversationId)) return
    if (this.#controller.activeConversationId === null) {
      // Ignores a conversation without messages: its first one tells whether the user has already left it.
      if (record.items.length === 0) return
      if (this.#isLeftBeforeMade(record)) {
        this.#leftIds.add(conversationId)
        this.#stop(conversationId)
        return
      }
    }
    const isWritten = (item: HomeAgentTimelineItem) =>
      item.role === 'assistant' && item.content !== '' && !item.streaming
    const writtenIds = new Set(record.items.filter(isWritten).map(({ id }) => id))
    this.#change({
      activeConversationId: conversationId,
      record,
      sending: this.#sent !== null || record.activeRun,
      streamDeltas: new Map([...this.#controller.streamDeltas].filter(([id]) => !writtenIds.has(id))),
    })
  }

  #isLeftBeforeMade({ items: [first] }: HomeAgentConversationRecord): boolean {
    const left = [...this.#leftFirstMessages].find(
      ({ text }) => first?.role === 'user' && first.content === text,
    )
    return left !== undefined && this.#leftFirstMessages.delete(left)
  }

  #takeDelta({ conversationId, itemId, delta, reset }: PageEvents['agentStreamDelta']): void {
    if (!this.#isShown(conversationId)) return
    const { streamDeltas } = this.#controller
    const before = reset ? '' : (streamDeltas.get(itemId) ?? '')
    this.#change({ streamDeltas: new Map(streamDeltas).set(itemId, before + delta) })
  }

  // What the user can do: send messages, stop the agent, and open, rename or delete conversations.

  async #send(message: Message): Promise<boolean> {
    if (!message.text || this.#sent) return false
    this.#sent = message
    this.#change({ error: null, sending: true })
    const conversationId = this.#controller.activeConversationId ?? undefined
    let isTaken = true
    try {
      const turn = await this.#api.agentSendMessage({ ...message, conversationId })
      if (this.#sent === message && this.#controller.activeConversationId === null) {
        this.#change({ activeConversationId: turn.conversationId })
      }
      void this.#refreshConversations()
    } catch (error) {
      isTaken = false
      if (this.#sent === message) this.#fail('send_failed', error)
    }
    this.#leftFirstMessages.delete(message)
    if (this.#sent === message) {
      this.#sent = null
      // A message can be refused because another turn is running in the conversation. That turn goes on.
      this.#change({ sending: !isTaken && Boolean(this.#controller.record?.activeRun) })
    }
    return isTaken
  }

  #stop(conversationId: string | null): void {
    if (conversationId !== null) this.#api.agentStop(conversationId).catch(() => {})
  }

  async #open(id: string): Promise<void> {
    this.#leftIds.delete(id)
    if (id === this.#controller.activeConversationId) this.#change({ error: null })
    else {
      // If the agent is answering in the previous conversation, it goes on there in the background.
      this.#sent = null
      this.#change({ ...NOTHING_OPEN, activeConversationId: id })
    }
    await this.#load(id)
  }

  async #load(id: string): Promise<void> {
    const isOpen = () => this.#isShown(id)
    try {
      const loaded = await this.#api.agentLoadConversation(id)
      // Ignores the loaded conversation when a change that arrived meanwhile is newer.
      const { record } = this.#controller
      if (isOpen() && !(record && record.updatedAt >= loaded.updatedAt)) this.#takeRecord(loaded)
    } catch (error) {
      if (isOpen()) this.#fail('load_failed', error, id)
    }
  }

  #startNew(): void {
    const { activeConversationId } = this.#controller
    if (activeConversationId === null && this.#sent) this.#leftFirstMessages.add(this.#sent)
    this.#stop(activeConversationId)
    this.#leave()
  }

  #leave(): void {
    const { activeConversationId } = this.#controller
    if (activeConversationId !== null) this.#leftIds.add(activeConversationId)
    this.#sent = null
    this.#change(NOTHING_OPEN)
  }

  async #remove(id: string): Promise<void> {
    try {
      await this.#api.agentDeleteConversation(id)
    } catch (error) {
      this.#fail('delete_failed', error, id)
      return
    }
    if (id === this.#controller.activeConversationId) this.#startNew()
    await this.#refreshConversations()
  }

  async #rename(id: string, newTitle: string): Promise<void> {
    if (!newTitle) return
    try {
      const { title, updatedAt } = await this.#api.agentRenameConversation({ id, title: newTitle })
      const renamed = <Named extends { updatedAt: string }>(named: Named): Named => ({
        ...named,
        title,
        updatedAt: updatedAt || named.updatedAt,
      })
      const { record, conversations } = this.#controller
      this.#change({
        record: record?.conversationId === id ? renamed(record) : record,
        conversations: conversations.map(listed => (listed.id === id ? renamed(listed) : listed)),
      })
      await this.#refreshConversations()
    } catch (error) {
      this.#fail('rename_failed', error, id)
    }
  }

  /** Reloads the list of conversations. If that fails, the old list stays. */
  async #refreshConversations(): Promise<void> {
    const request = ++this.#listRequests
    const conversations = await this.#api.agentListConversations().catch(() => null)
    // Ignores the response to an earlier request: it can contain conversations that were deleted since.
    if (conversations && request === this.#listRequests) this.#change({ conversations })
  }

  async #refreshIntegrations(): Promise<void> {
    try {
      this.#change({ integrations: await this.#api.agentListIntegrations() })
    } catch {
      const { integrations } = this.#controller
      const known = integrations.length > 0 ? integrations : UNREACHED_INTEGRATIONS
      this.#change({ integrations: known.map(each => ({ ...each, connected: false, status: 'error' })) })
    }
  }

  async #askOfOpen<Answer>(
    failureCode: string,
    ask: (open: { conversationId: string }) => Promise<Answer>,
  ): Promise<Answer | null> {
    const { activeConversationId: conversationId } = this.#controller
    if (conversationId === null) return null
    try {
      return await ask({ conversationId })
    } catch (error) {
      this.#fail(failureCode, error, conversationId)
      return null
    }
  }

  #fail(code: string, error: unknown, conversationId?: string): void {
    const message = error instanceof Error ? error.message : String(error)
    this.#change({ error: { conversationId, code, message } })
  }
}
