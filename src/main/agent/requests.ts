// Requests from pages to the agent. The agent is loaded with the first request that needs it.
import { createHash } from 'node:crypto'
import { z } from 'zod'
import type { Page } from '#desktop/contract'
import {
  agentMemoryUpdateSchema,
  homeAgentApprovalDecisionSchema,
  homeAgentFeedbackRatingSchema,
  homeAgentInteractionAnswerSchema,
  homeAgentPromptContextSchema,
  styleProfileUpdateSchema,
} from '#shared/agent/records'
import { homeAgentModeSchema, nuvPersonaSchema } from '#shared/settings/schema'
import { AGENT_MODEL_SOURCES } from '#shared/settings/vocabulary'
import { failure } from '../backend/results'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import type { Agent } from './agent'
import type { AgentEventRouter } from './window/event-router'

const id = z.string().min(1)
const conversationId = id
const scopeSchema = z.enum(AGENT_MODEL_SOURCES).optional()
const idSchema = z.object({ id })
const conversationSchema = z.object({ conversationId })
const messageSchema = z.object({
  conversationId: conversationId.optional(),
  text: z.string().min(1),
  mode: homeAgentModeSchema.optional(),
  persona: nuvPersonaSchema.catch('bear').optional(),
  promptContext: homeAgentPromptContextSchema.optional(),
})
const steeringSchema = z.object({ conversationId, text: z.string().trim().min(1) })
const renamingSchema = z.object({ id, title: z.string().trim().min(1).max(255) })
const feedbackSchema = z.object({
  conversationId,
  itemId: id,
  rating: homeAgentFeedbackRatingSchema,
  content: z.string().min(1).max(120_000),
})
const approvalSchema = z.object({ conversationId, approvalId: id })
const decisionSchema = approvalSchema.extend({ decision: homeAgentApprovalDecisionSchema })
const interactionSchema = z.object({ conversationId, interactionId: id })
const answerSchema = interactionSchema.extend({ answer: homeAgentInteractionAnswerSchema })

interface AgentAccess {
  getAgent(): Promise<Agent>
  /** Returns the agent if it is loaded or being loaded, otherwise `null`. */
  agentInUse(): Promise<Agent> | null
  events: AgentEventRouter
}

export function agentRequests({ getAgent, agentInUse, events }: AgentAccess): RequestHandlers {
  const memoryOf = async (scope: unknown) => (await getAgent()).memoryApiFor(scopeSchema.parse(scope))
  return {
    agentReplayActiveState: async () => (await agentInUse())?.chat.replayActiveState(),

    agentListConversations: async () => (await getAgent()).conversationApi.list(),
    agentCreateConversation: async () => (await getAgent()).chat.createConversation(),
    agentLoadConversation: checked(idSchema, async ({ id }, page) => {
      const { chat } = await getAgent()
      // In an opened conversation, the agent may ask questions again, unless the page was closed meanwhile.
      if (!page.isDestroyed()) chat.questions.userReturned(id)
      const record = await chat.loadConversation(id)
      events.follow(page, id)
      return record
    }),
    agentDeleteConversation: checked(idSchema, async ({ id }) =>
      (await getAgent()).chat.deleteConversation(id),
    ),
    agentRenameConversation: checked(renamingSchema, async ({ id, title }) =>
      (await getAgent()).chat.renameConversation(id, title),
    ),
    agentSubmitFeedback: checked(feedbackSchema, async ({ conversationId, itemId, rating, content }) =>
      (await getAgent()).conversationApi.submitFeedback(conversationId, {
        messageId: itemId,
        messageSeq: serverSeqOf(itemId),
        rating,
        contentHash: createHash('sha256').update(content).digest('hex'),
        contentLength: Buffer.byteLength(content),
      }),
    ),

    agentSendMessage: checked(messageSchema, async request => (await getAgent()).chat.sendMessage(request)),
    agentSteer: checked(steeringSchema, async ({ conversationId, text }) =>
      (await getAgent()).chat.steer(conversationId, text),
    ),
    agentStop: checked(conversationSchema, async ({ conversationId }) => {
      await (await getAgent()).chat.stop(conversationId)
      return null
    }),
    // Ignores a new mode for the agent, since a running turn keeps the permissions that it began with.
    agentUpdateControls: () => null,

    agentAnswerInteraction: checked(answerSchema, async ({ conversationId, interactionId, answer }) =>
      (await getAgent()).chat.questions.answer(conversationId, interactionId, answer),
    ),
    agentDismissInteraction: checked(interactionSchema, async ({ conversationId, interactionId }) =>
      (await getAgent()).chat.questions.dismiss(conversationId, interactionId),
    ),
    agentApproveTool: checked(decisionSchema, async ({ conversationId, approvalId, decision }) =>
      (await getAgent()).chat.endApproval(conversationId, approvalId, decision),
    ),
    agentDismissApproval: checked(approvalSchema, async ({ conversationId, approvalId }) =>
      (await getAgent()).chat.endApproval(conversationId, approvalId, 'dismissed'),
    ),

    agentListIntegrations: async () => (await getAgent()).toolApi.listIntegrations(),
    agentGetMemory: async (_page, scope) => (await memoryOf(scope)).get(),
    agentPutMemory: async (_page, update, scope) =>
      (await memoryOf(scope)).put(agentMemoryUpdateSchema.parse(update)),
    agentDeleteMemory: async (_page, scope) => (await memoryOf(scope)).delete(),
    async agentByokGetStyleProfile() {
      return { ok: true, profile: await (await getAgent()).personalization.getStyleProfile() }
    },
    async agentByokPutStyleProfile(_page, input) {
      const update = styleProfileUpdateSchema.safeParse(input)
      if (!update.success) return failure('validation_error:style_profile', mt('请检查输入格式是否正确'))
      return { ok: true, profile: await (await getAgent()).personalization.putStyleProfile(update.data) }
    },
  }
}

function checked<Request, Answer>(
  schema: z.ZodType<Request>,
  answer: (request: Request, page: Page) => Answer,
): (page: Page, request: unknown) => Answer {
  return (page, request) => answer(schema.parse(request), page)
}

/** Returns the back end's number of a message; `undefined` for an item that the back end hasn't numbered. */
function serverSeqOf(itemId: string): number | undefined {
  const seq = /^srv-(\d+)$/.exec(itemId)?.[1]
  return seq === undefined ? undefined : Number(seq)
}
