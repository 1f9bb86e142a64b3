import type { Page } from '#desktop/contract'
import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { isDemoModeActive } from '../../base/demo-state'
import { sendEvent } from '../../base/requests'
import { sendToWindow } from '../../base/send-to-page'
import { mainState } from '../../base/state'
import type { AgentEvents, EmitAgentEvent } from '../events'
import type { AgentWindowHost } from './agent-window'

/**
 * Sends the agent's events to the pages: all of them to the main window, and those of its conversation to the
 * agent's window.
 */
export class AgentEventRouter {
  readonly #window: AgentWindowHost
  /** The unanswered question in the conversation that the agent's window shows. */
  #question: Question | null = null
  #knownQuestionId: string | null = null
  /**
   * The last error of each conversation, until the agent's window has shown it or the user sends another
   * message.
   */
  readonly #unseenErrors = new Map<string, AgentEvents['agentError']>()
  /** The conversation that each page shows. */
  readonly #followed = new WeakMap<Page, string>()

  constructor(window: AgentWindowHost) {
    this.#window = window
  }

  readonly emit: EmitAgentEvent = (event, payload) => {
    // Send nothing in demo mode: a turn that it has ended still sends events, with the user's own data.
    if (isDemoModeActive()) return
    const { conversationId } = payload
    const isShown = conversationId === this.#window.conversationId
    if ('record' in payload) {
      if (isShown) {
        this.#question = pendingQuestion(payload.record)
        this.bringUpQuestion()
      }
      if (isNewMessage(payload.record)) this.#unseenErrors.delete(conversationId)
    }
    const { agentWindow } = mainState
    const isFollowed = agentWindow && this.#followed.get(agentWindow.page) === conversationId
    if ('code' in payload && !isFollowed) this.#unseenErrors.set(conversationId, payload)
    sendToWindow(mainState.mainWindow, EVENT_CHANNELS[event], payload)
    if (isShown) sendToWindow(agentWindow, EVENT_CHANNELS[event], payload)
  }

  /**
   * Called when a page shows a conversation. If the conversation's last turn failed before the agent's window
   * showed it, that window gets the error now.
   */
  follow(page: Page, conversationId: string): void {
    this.#followed.set(page, conversationId)
    if (!this.#window.isPage(page)) return
    const error = this.#unseenErrors.get(conversationId)
    if (error) sendEvent(mainState.agentWindow, 'agentError', error)
    this.#unseenErrors.delete(conversationId)
  }

  isShownInMainWindow(conversationId: string): boolean {
    const { mainWindow } = mainState
    return Boolean(mainWindow?.isVisible() && this.#followed.get(mainWindow.page) === conversationId)
  }

  /**
   * Brings the agent's window to the front, once for each question, since the user may not want to answer
   * now. This waits for the end of a dictation, whose text would otherwise go to the agent. A question for
   * consent doesn't take the focus: keys that the user presses for another window must not answer it.
   */
  bringUpQuestion(): void {
    const question = this.#question
    const isNew = question !== null && question.id !== this.#knownQuestionId
    if (isNew && mainState.activeSession) return
    this.#knownQuestionId = question?.id ?? null
    if (isNew) this.#window.bringUp({ takesFocus: question.command === undefined })
  }
}

type Question = Extract<HomeAgentTimelineItem, { role: 'interaction' }>

/** Whether the user has just sent a message. A failed turn still adds its last steps, which don't count. */
const isNewMessage = ({ activeRun, items }: HomeAgentConversationRecord) =>
  activeRun && items.at(-1)?.role === 'user'

function pendingQuestion({ items }: HomeAgentConversationRecord): Question | null {
  return items.filter(item => item.role === 'interaction').find(({ status }) => status === 'pending') ?? null
}
