import type {
  AgentConversationSummary,
  HomeAgentApprovalDecision,
  HomeAgentConversationRecord,
  HomeAgentFeedbackRating,
  HomeAgentIntegration,
  HomeAgentInteractionAnswer,
  HomeAgentPromptContext,
} from '#shared/agent/records'
import type { HomeAgentMode, NuvPersona } from '#shared/settings/vocabulary'

/** An error of the agent. The component that shows it calls `clearError`. */
export interface AgentConversationError {
  /**
   * The conversation in which the error occurred. Undefined when a message couldn't be sent, and for an error
   * that has to do with no conversation.
   */
  conversationId?: string
  code: string
  message: string
  /** Time in milliseconds since 1970, before which a retry would fail. */
  retryAt?: number
}

export interface AgentConversationState {
  /** The id of the open conversation. `null` for a new one, which is created with its first message. */
  activeConversationId: string | null
  /** The open conversation with its messages. `null` until it is loaded. */
  record: HomeAgentConversationRecord | null
  /** Texts that are still arriving and aren't in the record yet, by the id of their item. */
  streamDeltas: ReadonlyMap<string, string>
  /** True while a turn is running in the open conversation, whether this or another page has started it. */
  sending: boolean
  error: AgentConversationError | null
  /** All conversations with the agent, newest first. Empty until the list is loaded. */
  conversations: AgentConversationSummary[]
  integrations: HomeAgentIntegration[]
}

/**
 * The agent's conversations and what a page can do with them. No function throws: failures that the user
 * should know of are stored in `error`.
 */
export interface AgentConversationController extends AgentConversationState {
  /**
   * Sends a message, and resolves when its turn has ended. Resolves to false when the message couldn't be
   * sent, so that the page can put the text back into the text field.
   */
  send(
    text: string,
    mode?: HomeAgentMode,
    persona?: NuvPersona,
    promptContext?: HomeAgentPromptContext,
  ): Promise<boolean>
  stop(): void
  openConversation(id: string): Promise<void>
  /** Leaves the open conversation for a new one, and stops its turn. */
  startNew(): void
  /** Leaves the open conversation for a new one, without stopping its turn. */
  leaveConversation(): void
  removeConversation(id: string): Promise<void>
  renameConversation(id: string, title: string): Promise<void>
  refreshConversations(): Promise<void>
  refreshIntegrations(): Promise<void>
  clearError(): void

  // The functions below work on the open conversation. Without one they do nothing.

  updateControls(agentMode: HomeAgentMode): Promise<void>
  /** Rates an answer, whose text is `content`. Resolves to `null` when that fails or the text is empty. */
  submitFeedback(
    itemId: string,
    rating: HomeAgentFeedbackRating,
    content: string,
  ): Promise<{ status: 'ok'; rating: HomeAgentFeedbackRating } | null>
  approveTool(approvalId: string, decision: HomeAgentApprovalDecision): Promise<void>
  dismissApproval(approvalId: string): Promise<void>
  answerInteraction(interactionId: string, answer: HomeAgentInteractionAnswer): Promise<void>
  dismissInteraction(interactionId: string): Promise<void>
}
