import type { IncomingMessage } from 'node:http'
import type { z } from 'zod'
import { Refusal } from './refusal'

const LONGEST_BODY = 4_000_000

export async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  let length = 0
  // Read the whole body even if it is too long: a client that is still sending wouldn't receive the refusal.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length <= LONGEST_BODY) chunks.push(chunk)
  }
  if (length > LONGEST_BODY) throw new Refusal(413, 'body_too_large', 'The request is too large.')
  const text = Buffer.concat(chunks).toString()
  if (!text) return undefined
  if (request.headers['content-type']?.startsWith('application/x-www-form-urlencoded')) {
    return Object.fromEntries(new URLSearchParams(text))
  }
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(400, 'invalid_json', 'The request is not valid JSON.')
  }
}

export function parse<Schema extends z.ZodType>(schema: Schema, value: unknown): z.infer<Schema> {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  const details = result.error.issues.map(({ path, message }) => ({ loc: ['body', ...path], msg: message }))
  throw new Refusal(422, 'validation_error', 'Some fields are missing or have a wrong form.', details)
}
