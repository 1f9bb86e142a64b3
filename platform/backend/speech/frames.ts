import { z } from 'zod'
import type { TokenFrame, UpFrame } from '../../speech/protocol'

/** An optional text. The field may be missing or `null`. */
const text = z
  .string()
  .nullish()
  .transform(value => value ?? undefined)

const startSchema = z.object({
  type: z.literal('start'),
  language: z.string(),
  // Speech sessions offer only this sample rate, and only one channel.
  sampleRate: z.literal(16_000),
  channels: z.literal(1),
  frameMs: z.number(),
  warm: z.boolean().optional(),
})

export const appContextSchema = z.object({ identifier: z.string(), name: z.string(), platform: z.string() })

const stopSchema = z.object({
  type: z.literal('stop'),
  outputMode: z.string(),
  skipPolish: z.boolean().optional(),
  targetLanguage: text,
  punctuationMode: text,
  selectedText: text,
  referenceText: text,
  profession: text,
  app_context: appContextSchema.nullish().transform(value => value ?? undefined),
  clientLocalDate: text,
  clientTimezone: text,
})

const cancelSchema = z.object({ type: z.literal('cancel') })
const tokenSchema = z.object({ type: z.literal('token'), sessionToken: z.string() })
const stream = { stream: z.number().int().min(0) }

export const upFrameSchema: z.ZodType<UpFrame> = z.discriminatedUnion('type', [
  startSchema,
  stopSchema,
  cancelSchema,
])

export const channelFrameSchema: z.ZodType<TokenFrame | (UpFrame & { stream: number })> =
  z.discriminatedUnion('type', [
    startSchema.extend(stream),
    stopSchema.extend(stream),
    cancelSchema.extend(stream),
    tokenSchema,
  ])
