/*
 * Checks the limits and defaults of the agent's record schemas by parsing small hand-made values.
 */
import { expect, test } from 'vitest'
import type { z } from 'zod'
import {
  agentMemoryUpdateSchema,
  homeAgentConversationRecordSchema,
  homeAgentTimelineItemSchema,
  styleProfileUpdateSchema,
} from './records'

const memory = (length: number) => ({ memory: 'm'.repeat(length), isEnabled: true })
const style = (length: number) => ({
  styleInfluences: '',
  additionalContext: 'c'.repeat(length),
  isEnabled: true,
})
/**
 * Has all the fields that a user message needs, so the role alone decides whether it passes.
 */
const item = (role: string) => ({ id: 'i', createdAt: '', role, content: '' })

// The lengths are written out instead of imported, so changing a limit makes a row fail until it
// is adapted here too.
test.each<[string, z.ZodType, unknown, unknown]>([
  ['a memory', agentMemoryUpdateSchema, memory(4000), memory(4001)],
  ['a style', styleProfileUpdateSchema, style(1000), style(1001)],
  ['a role', homeAgentTimelineItemSchema, item('user'), item('system')],
])('%s within its limits passes, one beyond them does not', (_, schema, good, bad) =>
  expect([good, bad].map(value => schema.safeParse(value).success)).toEqual([true, false]),
)

test('a conversation without any other fields is empty and idle', () =>
  expect(homeAgentConversationRecordSchema.parse({ conversationId: 'c' })).toEqual({
    conversationId: 'c',
    title: '',
    items: [],
    lastServerSeq: 0,
    activeRun: false,
    updatedAt: '',
  }))
