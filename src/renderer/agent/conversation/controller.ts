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

/** Whoever shows it clears it. */
export interface AgentConversationError {
  /** The conversation that it is about, when there is one. */
  conversationId?: string
  code: string
  message: string
  /** In milliseconds: before, another try is in vain. */
  retryAt?: number
}

export interface AgentConversationState {
  /** Null for a new one, which its first message creates. */
  activeConversationId: string | null
  /** Null until the conversation's has come. */
  record: HomeAgentConversationRecord | null
  /** What has arrived of texts that the record doesn't hold yet, by the id of their item. */
  streamDeltas: ReadonlyMap<string, string>
  /** A turn is running, whoever has begun it. */
  sending: boolean
  error: AgentConversationError | null
  /** Newest first; empty until somebody asks for them. */
  conversations: AgentConversationSummary[]
  integrations: HomeAgentIntegration[]
}

/** What a page does with the agent's conversations. Nothing throws: what fails becomes the `error`. */
export interface AgentConversationController extends AgentConversationState {
  /**
   * Settles when the turn has ended. False when the message went nowhere, so that its words can go back to where they
   * were written.
   */
  send(
    text: string,
    mode?: HomeAgentMode,
    persona?: NuvPersona,
    promptContext?: HomeAgentPromptContext,
  ): Promise<boolean>
  stop(): void
  openConversation(id: string): Promise<void>
  /** The one that was open is stopped. */
  startNew(): void
  /** As `startNew`, but what the agent does there goes on. */
  leaveConversation(): void
  removeConversation(id: string): Promise<void>
  renameConversation(id: string, title: string): Promise<void>
  refreshConversations(): Promise<void>
  refreshIntegrations(): Promise<void>
  clearError(): void

  // Of the open conversation; without one they do nothing.

  updateControls(agentMode: HomeAgentMode): Promise<void>
  /** Null when it wasn't taken. */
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
