import type { Page } from '#desktop/contract'
import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { isDemoModeActive } from '../../base/demo-state'
import { sendEvent } from '../../base/requests'
import { sendToWindow } from '../../base/send-to-page'
import { mainState } from '../../base/state'
import type { AgentEvents, EmitAgentEvent } from '../events'
import type { AgentWindowHost } from './agent-window'

/** Brings what the agent does to the pages: all of it to the main window, and its conversation to the agent's own. */
export class AgentEventRouter {
  readonly #window: AgentWindowHost
  /** That of the conversation in the agent's window which waits for an answer. */
  #question: Question | null = null
  #knownQuestionId: string | null = null
  /** The last one of each conversation that the agent's window didn't show when it happened. */
  readonly #unseenErrors = new Map<string, AgentEvents['agentError']>()
  /** The conversation that each page shows. */
  readonly #followed = new WeakMap<Page, string>()

  constructor(window: AgentWindowHost) {
    this.#window = window
  }

  readonly emit: EmitAgentEvent = (event, payload) => {
    // A turn that a demonstration has ended still tells how, and that is the user's own.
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

  /** The page shows the conversation from now on. Its turn can have failed while the window was still loading. */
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
   * Once for each question: the user may have better things to do than to answer. It waits for the end of a dictation,
   * whose words would go to the agent if its window took the focus. Where the agent asks whether it may do something, the
   * focus stays: what somebody writes elsewhere must not allow it.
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

/** A turn that has failed still puts its last steps into the record. */
const isNewMessage = ({ activeRun, items }: HomeAgentConversationRecord) =>
  activeRun && items.at(-1)?.role === 'user'

function pendingQuestion({ items }: HomeAgentConversationRecord): Question | null {
  return items.filter(item => item.role === 'interaction').find(({ status }) => status === 'pending') ?? null
}
