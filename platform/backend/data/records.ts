import { z } from 'zod'

const signInSchema = z.object({
  id: z.string(),
  deviceId: z.string(),
  platform: z.string(),
  appVersion: z.string(),
  createdAt: z.string(),
  lastSeenAt: z.string(),
  /** How often this sign-in's tokens were refreshed. Only the newest refresh token carries this number. */
  turn: z.number(),
  /**
   * Whether the newest access token has been used. Until then, the response that delivered it may have been
   * lost, so the refresh can be repeated.
   */
  isTurnConfirmed: z.boolean().default(true),
  /** Whether another device has signed this one out. The record stays to tell this device the reason. */
  revoked: z.boolean(),
})
export type SignIn = z.infer<typeof signInSchema>

export const dictationSchema = z.object({ at: z.number(), words: z.number(), audioMs: z.number() })
export type DictationRecord = z.infer<typeof dictationSchema>

const syncedFields = {
  id: z.string(),
  sort_order: z.number(),
  created_at: z.string(),
  updated_at: z.string(),
  deleted_at: z.string().nullable(),
  version: z.number(),
  seq: z.number(),
}
const phraseSchema = z.object({
  ...syncedFields,
  group_id: z.string().nullable(),
  text: z.string(),
  shortcut: z.string().nullable(),
  is_pinned: z.boolean(),
})
const phraseGroupSchema = z.object({ ...syncedFields, name: z.string() })
export type StoredPhrase = z.infer<typeof phraseSchema>
export type StoredPhraseGroup = z.infer<typeof phraseGroupSchema>

const agentMessageSchema = z.object({
  seq: z.number(),
  role: z.enum(['user', 'assistant', 'tool']),
  content: z.string(),
  tool_calls: z.array(z.unknown()).optional(),
  tool_call_id: z.string().optional(),
})
const conversationSchema = z.object({
  id: z.string(),
  title: z.string(),
  created_at: z.string(),
  updated_at: z.string(),
  messages: z.array(agentMessageSchema),
  /** The user's ratings of answers, by the id that the application gave each answer. */
  feedback: z.record(z.string(), z.enum(['up', 'down'])).default({}),
})
export type Conversation = z.infer<typeof conversationSchema>

const accountSchema = z.object({
  id: z.string(),
  email: z.string(),
  passwordHash: z.string(),
  verified: z.boolean(),
  displayName: z.string().nullable(),
  createdAt: z.string(),
  signIns: z.array(signInSchema),
  dictations: z.array(dictationSchema),
  dictionary: z.array(z.string()),
  style: z.object({
    style_influences: z.string(),
    additional_context: z.string(),
    is_enabled: z.boolean(),
    updated_at: z.string().nullable(),
  }),
  scenes: z.object({ favorite_scene_ids: z.array(z.string()), active_scene_id: z.string() }),
  phrases: z.array(phraseSchema),
  phraseGroups: z.array(phraseGroupSchema),
  /**
   * Conversations that an older version stored here, until they are moved to a database of their own. The
   * empty list stays, since older versions expect it.
   */
  conversations: z.array(conversationSchema),
  memory: z.object({ memory: z.string(), is_enabled: z.boolean(), updated_at: z.string().nullable() }),
})
export type Account = z.infer<typeof accountSchema>

/**
 * Version of the data file. Raise it when older versions would misread the file: they then leave it unchanged
 * and refuse to start.
 */
export const VERSION = 1

export const backendDataSchema = z.object({
  version: z.literal(VERSION),
  /** Secret key with which the back end signs all tokens that it issues. */
  secret: z.string(),
  accounts: z.array(accountSchema),
})
export type BackendData = z.infer<typeof backendDataSchema>
