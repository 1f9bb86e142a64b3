import { z } from 'zod'
import { AGENT_MODEL_SOURCES } from '../settings/vocabulary'
import { MAX_ADDITIONAL_CONTEXT_LENGTH, MAX_AGENT_MEMORY_LENGTH, MAX_STYLE_INFLUENCES_LENGTH } from './limits'

export const homeAgentMessageRoleSchema = z.enum(['user', 'assistant', 'tool'])
export type HomeAgentMessageRole = z.infer<typeof homeAgentMessageRoleSchema>

export const homeAgentToolItemStatusSchema = z.enum(['running', 'success', 'failed'])
export type HomeAgentToolItemStatus = z.infer<typeof homeAgentToolItemStatusSchema>

export const homeAgentApprovalDecisionSchema = z.enum(['approved', 'always', 'rejected'])
export type HomeAgentApprovalDecision = z.infer<typeof homeAgentApprovalDecisionSchema>

export const homeAgentApprovalStatusSchema = z.enum([
  'pending',
  'approved',
  'always',
  'rejected',
  'dismissed',
])
export type HomeAgentApprovalStatus = z.infer<typeof homeAgentApprovalStatusSchema>

export const homeAgentInteractionStatusSchema = z.enum([
  'pending',
  'answering',
  'answered',
  'dismissed',
  'cancelled',
  'expired',
])
export type HomeAgentInteractionStatus = z.infer<typeof homeAgentInteractionStatusSchema>

/**
 * Why a turn ended early: the answer reached the model's maximum length, the turn had too many steps, or no
 * window showed the conversation any more.
 */
export const homeAgentBreakOffSchema = z.enum(['length', 'steps', 'closed_window'])
export type HomeAgentBreakOff = z.infer<typeof homeAgentBreakOffSchema>

export const homeAgentFeedbackRatingSchema = z.enum(['up', 'down'])
export type HomeAgentFeedbackRating = z.infer<typeof homeAgentFeedbackRatingSchema>

// The timeline of a conversation: messages, steps of the agent, and its questions to the user.

export const homeAgentInteractionOptionSchema = z.object({
  id: z.string(),
  index: z.number().optional(),
  label: z.string(),
  description: z.string().optional(),
  value: z.string(),
})
export type HomeAgentInteractionOption = z.infer<typeof homeAgentInteractionOptionSchema>

export const homeAgentInteractionAnswerSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('option'), optionId: z.string(), value: z.string() }),
  z.object({ type: z.literal('custom'), value: z.string() }),
])
export type HomeAgentInteractionAnswer = z.infer<typeof homeAgentInteractionAnswerSchema>

const itemFields = { id: z.string(), createdAt: z.string() }

/**
 * The agent that an item comes from: the one that the user talks to has depth 0, its sub-agents a higher one.
 */
const agentFields = { agentName: z.string().optional(), agentDepth: z.int().nonnegative().optional() }

export const homeAgentTimelineItemSchema = z.discriminatedUnion('role', [
  z.object({ ...itemFields, role: z.literal('user'), content: z.string() }),
  z.object({
    ...itemFields,
    role: z.literal('assistant'),
    content: z.string(),
    /** The text is still arriving from the model. */
    streaming: z.boolean().optional(),
    presentation: z.enum(['intermediate', 'reasoning']).optional(),
    /** The back end hasn't confirmed that it has this final answer and the message that it answers. */
    unsent: z.boolean().optional(),
    brokenOffBy: homeAgentBreakOffSchema.optional().catch(undefined),
  }),
  z.object({
    ...itemFields,
    ...agentFields,
    role: z.literal('tool'),
    toolName: z.string(),
    summary: z.string(),
    status: homeAgentToolItemStatusSchema,
    command: z.string().optional(),
    stdoutPreview: z.string().optional(),
    stderrPreview: z.string().optional(),
  }),
  z.object({
    ...itemFields,
    ...agentFields,
    role: z.literal('approval'),
    toolName: z.string(),
    command: z.string().optional(),
    status: homeAgentApprovalStatusSchema,
  }),
  z.object({
    ...itemFields,
    ...agentFields,
    role: z.literal('interaction'),
    interactionId: z.string(),
    sessionId: z.string(),
    kind: z.literal('ask_user'),
    status: homeAgentInteractionStatusSchema,
    question: z.string(),
    description: z.string().optional(),
    /** The command or other content that the user is asked to allow, in full. */
    command: z.string().optional(),
    options: z.array(homeAgentInteractionOptionSchema).optional(),
    allowCustomInput: z.boolean(),
    answer: homeAgentInteractionAnswerSchema.optional(),
    updatedAt: z.string(),
  }),
])
export type HomeAgentTimelineItem = z.infer<typeof homeAgentTimelineItemSchema>

export const homeAgentConversationRecordSchema = z.object({
  conversationId: z.string(),
  title: z.string().default(''),
  /** Messages and steps of the conversation, oldest first. */
  items: z.array(homeAgentTimelineItemSchema).default([]),
  /** Number of the conversation's last message at the back end, as of the latest synchronisation. */
  lastServerSeq: z.number().default(0),
  /** Whether the agent is working on an answer. */
  activeRun: z.boolean().default(false),
  updatedAt: z.string().default(''),
})
export type HomeAgentConversationRecord = z.infer<typeof homeAgentConversationRecordSchema>

// Conversations as the back end returns them.

export const homeAgentToolCallSchema = z.object({
  id: z.string(),
  type: z.literal('function'),
  /** Name of the called tool, and the arguments of the call as JSON text. */
  function: z.object({ name: z.string(), arguments: z.string() }),
})
export type HomeAgentToolCall = z.infer<typeof homeAgentToolCallSchema>

export const homeAgentConversationMessageSchema = z.object({
  seq: z.number(),
  role: homeAgentMessageRoleSchema,
  content: z.string(),
  toolCalls: z.array(homeAgentToolCallSchema).optional(),
  /** Id of the tool call whose result this message is. */
  toolCallId: z.string().optional(),
})
export type HomeAgentConversationMessage = z.infer<typeof homeAgentConversationMessageSchema>

export interface HomeAgentConversation {
  id: string
  title: string
  messages: HomeAgentConversationMessage[]
}

export interface AgentConversationSummary {
  id: string
  title: string
  updatedAt: string
  messageCount: number
}

// Outside services that the agent can use.

export const homeAgentIntegrationIdSchema = z.enum(['notion', 'gmail', 'google_calendar'])
export type HomeAgentIntegrationId = z.infer<typeof homeAgentIntegrationIdSchema>

export const homeAgentIntegrationStatusValueSchema = z.enum([
  'connected',
  'not_configured',
  'not_connected',
  'error',
])

export interface HomeAgentIntegration {
  id: HomeAgentIntegrationId
  label: string
  configured: boolean
  connected: boolean
  status: z.infer<typeof homeAgentIntegrationStatusValueSchema>
  reason?: string | null
}

// What the agent remembers of the user, and how it should write.

const memoryTextSchema = z.string().max(MAX_AGENT_MEMORY_LENGTH)
const styleInfluencesSchema = z.string().max(MAX_STYLE_INFLUENCES_LENGTH)
const additionalContextSchema = z.string().max(MAX_ADDITIONAL_CONTEXT_LENGTH)

export const agentMemorySchema = z.object({
  memory: z.string().default(''),
  isEnabled: z.boolean().default(true),
  updatedAt: z.string().nullable().default(null),
})
export type AgentMemory = z.infer<typeof agentMemorySchema>

export const agentMemoryUpdateSchema = z.object({ memory: memoryTextSchema, isEnabled: z.boolean() })
export type AgentMemoryUpdate = z.infer<typeof agentMemoryUpdateSchema>

export const styleProfileSchema = z.object({
  styleInfluences: z.string().default(''),
  additionalContext: z.string().default(''),
  styleSummary: z.string().default(''),
  isEnabled: z.boolean().default(true),
  updatedAt: z.string().nullable().default(null),
})
export type StyleProfile = z.infer<typeof styleProfileSchema>

export const styleProfileUpdateSchema = z.object({
  styleInfluences: styleInfluencesSchema,
  additionalContext: additionalContextSchema,
  isEnabled: z.boolean(),
})
export type StyleProfileUpdate = z.infer<typeof styleProfileUpdateSchema>

/**
 * The user's style and memory that a page sends for an agent turn, and the model source that they belong to.
 */
export const homeAgentPromptContextSchema = z.object({
  source: z.enum(AGENT_MODEL_SOURCES).optional(),
  styleProfile: z
    .object({
      styleInfluences: styleInfluencesSchema.default(''),
      additionalContext: additionalContextSchema.default(''),
      isEnabled: z.boolean().default(true),
    })
    .optional(),
  memory: z.object({ memory: memoryTextSchema.default(''), isEnabled: z.boolean().default(true) }).optional(),
})
export type HomeAgentPromptContext = z.infer<typeof homeAgentPromptContextSchema>
