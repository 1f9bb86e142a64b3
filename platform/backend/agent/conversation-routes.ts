import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Accounts, Caller } from '../accounts/accounts'
import type { Conversation } from '../data/records'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Call, Routes } from '../http/routes'

const titleSchema = z.object({ title: z.string().max(200) })
const turnsSchema = z.object({
  messages: z.array(
    z.object({
      role: z.enum(['user', 'assistant', 'tool']),
      content: z.string(),
      tool_calls: z.array(z.unknown()).optional(),
      tool_call_id: z.string().optional(),
    }),
  ),
})
const feedbackSchema = z.object({ message_id: z.string(), rating: z.enum(['up', 'down']) })
const memorySchema = z.object({ memory: z.string(), is_enabled: z.boolean() })

const TITLE_CHARACTERS = 40

/** What the agent and its user said to each other, and what the agent remembers of the user. */
export function conversationRoutes(accounts: Accounts, store: Store): Routes {
  /** Answers with what the change gives, once it is stored. */
  const saved = (change: (call: Call, caller: Caller) => unknown) =>
    accounts.authorised(async (call, caller) => ({ json: await store.change(() => change(call, caller)) }))

  return {
    'GET /v1/agent/conversations': accounts.authorised((_, { account }) => ({
      json: {
        conversations: account.conversations
          .map(conversation => ({ ...headOf(conversation), message_count: conversation.messages.length }))
          .sort((a, b) => b.updated_at.localeCompare(a.updated_at)),
      },
    })),
    'POST /v1/agent/conversations': saved((call, { account }) => {
      const { title = '' } = parse(titleSchema.partial().default({}), call.body)
      const now = new Date().toISOString()
      const conversation = {
        id: randomUUID(),
        title,
        created_at: now,
        updated_at: now,
        messages: [],
        feedback: {},
      }
      account.conversations.push(conversation)
      return headOf(conversation)
    }),
    'GET /v1/agent/conversations/:id': accounts.authorised((call, caller) => ({ json: find(call, caller) })),
    'PATCH /v1/agent/conversations/:id': saved((call, caller) => {
      const conversation = find(call, caller)
      conversation.title = parse(titleSchema, call.body).title
      conversation.updated_at = new Date().toISOString()
      return headOf(conversation)
    }),
    'DELETE /v1/agent/conversations/:id': saved((call, caller) => {
      const gone = find(call, caller)
      caller.account.conversations = caller.account.conversations.filter(other => other !== gone)
    }),

    'POST /v1/agent/conversations/:id/turns': saved((call, caller) => {
      const conversation = find(call, caller)
      const { messages } = parse(turnsSchema, call.body)
      for (const message of messages) {
        conversation.messages.push({ seq: (conversation.messages.at(-1)?.seq ?? 0) + 1, ...message })
      }
      conversation.updated_at = new Date().toISOString()
      const last_seq = conversation.messages.at(-1)?.seq ?? 0
      const title = conversation.title ? '' : titleFrom(conversation)
      if (!title) return { appended: messages.length, last_seq }
      conversation.title = title
      return { appended: messages.length, last_seq, title, title_updated_at: conversation.updated_at }
    }),
    'POST /v1/agent/conversations/:id/feedback': saved((call, caller) => {
      const { message_id, rating } = parse(feedbackSchema, call.body)
      find(call, caller).feedback[message_id] = rating
      return { rating }
    }),

    'GET /v1/agent/memory': accounts.authorised((_, { account }) => ({ json: account.memory })),
    'PUT /v1/agent/memory': saved((call, { account }) => {
      account.memory = { ...parse(memorySchema, call.body), updated_at: new Date().toISOString() }
      return account.memory
    }),
    'DELETE /v1/agent/memory': saved((_, { account }) => {
      account.memory = { memory: '', is_enabled: true, updated_at: null }
      return account.memory
    }),
  }
}

function find(call: Call, { account }: Caller): Conversation {
  const conversation = account.conversations.find(({ id }) => id === call.params.id)
  if (!conversation) throw new Refusal(404, 'conversation_not_found', 'No such conversation.')
  return conversation
}

const headOf = ({ messages, feedback, ...head }: Conversation) => head

/** The beginning of what the user first said. */
function titleFrom({ messages }: Conversation): string {
  const [firstLine = ''] = (messages.find(({ role }) => role === 'user')?.content ?? '').trim().split('\n')
  return [...firstLine].slice(0, TITLE_CHARACTERS).join('')
}
