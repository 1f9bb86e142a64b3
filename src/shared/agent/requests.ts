/*
 * Declares the contract for calls to the agent: one interface whose methods give the arguments and
 * answer of each call, with types only and no code that runs. A conversation id ties the first
 * half together. Creating a conversation or sending a message yields one, and steering, stopping,
 * approvals and interactions take it back, some with a second id for the item inside the
 * conversation. Memory, style profile, model configuration and the window are addressed without a
 * conversation.
 */
import type { z } from 'zod'
import type { AccountResult } from '../account/requests'
import type { agentApiKeyUpdateSchema, agentModelConfigPatchSchema } from '../settings/agent-schema'
import type { AgentModelSource, HomeAgentMode, NuvPersona, OwnSearchProvider } from '../settings/vocabulary'
import type { AgentWindowSnapshot } from '../snapshot/records'
import type { AgentModelConfigView, AgentModelProbeResult, AgentSearchProbeResult } from './model'
import type {
  AgentConversationSummary,
  AgentMemory,
  AgentMemoryUpdate,
  HomeAgentApprovalDecision,
  HomeAgentConversationRecord,
  HomeAgentFeedbackRating,
  HomeAgentIntegration,
  HomeAgentInteractionAnswer,
  HomeAgentPromptContext,
  StyleProfile,
  StyleProfileUpdate,
} from './records'

export interface AgentSendMessageRequest {
  /** The conversation that gets the message. Without it, a new conversation is created. */
  conversationId?: string
  text: string
  mode?: HomeAgentMode
  persona?: NuvPersona
  promptContext?: HomeAgentPromptContext
}

/**
 * Cancelled and failed turns arrive in the same shape as finished ones, and `finalText` is a
 * string in all three cases. Check `status` before treating the text as a complete answer.
 */
export interface AgentTurnResult {
  /**
   * Set even when the request had no id, so the caller learns here which conversation the message
   * created.
   */
  conversationId: string
  finalText: string
  status: 'done' | 'cancelled' | 'error'
}

interface InConversation {
  conversationId: string
}

/** The agent has a memory for each model source. By default, requests mean that of the source in use. */
type MemoryScope = AgentModelSource

export interface AgentRequests {
  agentReplayActiveState(): void
  agentListIntegrations(): HomeAgentIntegration[]

  agentListConversations(): AgentConversationSummary[]
  agentCreateConversation(): InConversation & { record: HomeAgentConversationRecord }
  agentLoadConversation(request: { id: string }): HomeAgentConversationRecord
  agentDeleteConversation(request: { id: string }): void
  agentRenameConversation(request: {
    id: string
    title: string
  }): Pick<AgentConversationSummary, 'id' | 'title' | 'updatedAt'>

  /** Sends a message to the agent. The answer comes when the agent's turn has ended. */
  agentSendMessage(request: AgentSendMessageRequest): AgentTurnResult
  /**
   * Unlike `agentSendMessage`, this needs an existing conversation, and its answer is a boolean
   * instead of the result of a turn.
   */
  agentSteer(request: InConversation & { text: string }): boolean
  agentStop(request: InConversation): null
  agentUpdateControls(request: InConversation & { agentMode: HomeAgentMode }): null
  agentSubmitFeedback(
    request: InConversation & { itemId: string; rating: HomeAgentFeedbackRating; content: string },
  ): { status: 'ok'; rating: HomeAgentFeedbackRating }
  agentApproveTool(
    request: InConversation & { approvalId: string; decision: HomeAgentApprovalDecision },
  ): void
  agentDismissApproval(request: InConversation & { approvalId: string }): void
  agentAnswerInteraction(
    request: InConversation & { interactionId: string; answer: HomeAgentInteractionAnswer },
  ): void
  agentDismissInteraction(request: InConversation & { interactionId: string }): void

  agentGetMemory(scope?: MemoryScope): AgentMemory
  /**
   * An editor that shows the memory of one source should pass its `scope`: if the source in use
   * changes between reading and writing, an update without it would go to the other memory.
   */
  agentPutMemory(update: AgentMemoryUpdate, scope?: MemoryScope): AgentMemory
  agentDeleteMemory(scope?: MemoryScope): AgentMemory
  /**
   * `ok` is the literal `true`, so the type has no failure case for reading.
   */
  agentByokGetStyleProfile(): { ok: true; profile: StyleProfile }
  agentByokPutStyleProfile(update: StyleProfileUpdate): AccountResult<{ profile: StyleProfile }>

  agentModelConfigGet(): AgentModelConfigView
  /**
   * `z.input` is the shape before parsing, so fields that the schema fills with defaults may be
   * left out. The schema is imported as a type only: nothing is validated here.
   */
  agentModelConfigUpdate(patch: z.input<typeof agentModelConfigPatchSchema>): AgentModelConfigView
  agentModelConfigSetSecret(request: z.input<typeof agentApiKeyUpdateSchema>): AgentModelConfigView
  agentModelTest(): AgentModelProbeResult
  agentSearchTest(request: { provider: OwnSearchProvider }): AgentSearchProbeResult

  agentWindowGetSnapshot(): AgentWindowSnapshot
  agentWindowSetPinned(pinned: boolean): void
  agentWindowSetCollapsed(collapsed: boolean): void
  agentWindowClose(): void
}
