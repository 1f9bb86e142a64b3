import { z } from 'zod'
import {
  type HomeAgentConversationMessage,
  type HomeAgentFeedbackRating,
  homeAgentConversationMessageSchema,
  homeAgentFeedbackRatingSchema,
} from '#shared/agent/records'
import type { AgentFetch } from '../model/agent-fetch'
import { acceptAnswer, readAnswer } from '../model/read-answer'

const text = z.string().default('')
const number = z.number().default(0)

const headSchema = z.object({ id: text, title: text, createdAt: text, updatedAt: text })
const listSchema = z.object({
  conversations: z
    .array(z.object({ id: text, title: text, updatedAt: text, messageCount: number }))
    .default([]),
})
const conversationSchema = z.object({
  id: text,
  title: text,
  messages: z.array(homeAgentConversationMessageSchema.extend({ content: text })).default([]),
})
const appendedSchema = z.object({
  appended: number,
  lastSeq: number,
  title: z.string().optional(),
  titleUpdatedAt: z.string().optional(),
})
const feedbackSchema = z.object({ rating: homeAgentFeedbackRatingSchema })

export type NewMessage = Omit<HomeAgentConversationMessage, 'seq'>

export interface Feedback {
  messageId: string
  /** Number that the back end has given to the message, if any. */
  messageSeq?: number
  rating: HomeAgentFeedbackRating
  contentHash: string
  contentLength: number
}

export type ConversationApi = ReturnType<typeof createConversationApi>

/**
 * Requests for the conversations that the back end stores. An error response is thrown as
 * `HomeAgentApiError`, or as `AgentAuthError` if the user isn't signed in.
 */
export function createConversationApi(agentFetch: AgentFetch) {
  const conversations = '/v1/agent/conversations'
  const pathOf = (id: string) => `${conversations}/${encodeURIComponent(id)}`

  return {
    async create({ title, systemPromptSlug }: { title?: string; systemPromptSlug?: string } = {}) {
      const body = { title, system_prompt_slug: systemPromptSlug }
      return readAnswer(await agentFetch(conversations, { method: 'POST', body }), headSchema)
    },

    async list() {
      return (await readAnswer(await agentFetch(conversations), listSchema)).conversations
    },

    async get(id: string) {
      return readAnswer(await agentFetch(pathOf(id)), conversationSchema)
    },

    async rename(id: string, title: string) {
      return readAnswer(await agentFetch(pathOf(id), { method: 'PATCH', body: { title } }), headSchema)
    },

    /** Adds messages to a conversation. The result has a title only when the back end has made a new one. */
    async appendTurns(id: string, messages: readonly NewMessage[]) {
      const body = {
        messages: messages.map(({ role, content, toolCalls, toolCallId }) => ({
          role,
          content,
          tool_calls: toolCalls,
          tool_call_id: toolCallId,
        })),
      }
      const response = await agentFetch(`${pathOf(id)}/turns`, { method: 'POST', body })
      const { title, titleUpdatedAt, ...appended } = await readAnswer(response, appendedSchema)
      return { ...appended, ...(title && { title }), ...(titleUpdatedAt && { titleUpdatedAt }) }
    },

    async submitFeedback(id: string, feedback: Feedback) {
      const body = {
        message_id: feedback.messageId,
        message_seq: feedback.messageSeq,
        rating: feedback.rating,
        content_hash: feedback.contentHash,
        content_length: feedback.contentLength,
      }
      const response = await agentFetch(`${pathOf(id)}/feedback`, { method: 'POST', body })
      return { status: 'ok' as const, ...(await readAnswer(response, feedbackSchema)) }
    },

    async delete(id: string) {
      await acceptAnswer(await agentFetch(pathOf(id), { method: 'DELETE' }))
    },
  }
}
