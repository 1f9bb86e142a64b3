// Parses the errors that the back end and the runtime program send. Malformed ones don't throw: missing parts
// get defaults.
import { z } from 'zod'

function lenient<Schema extends z.ZodType>(schema: Schema) {
  return schema.optional().catch(undefined)
}

const word = lenient(z.string().trim().min(1))

const errorEnvelopeSchema = z
  .object({
    error: lenient(
      z.object({
        code: word,
        message: lenient(z.string().min(1)),
        category: word,
        details: z.unknown().optional(),
      }),
    ),
    detail: word,
  })
  .catch({ error: undefined, detail: undefined })

/** A failed request to the back end. */
export interface BackendError {
  /** The back end's error code; "unknown" when its response has none. */
  code: string
  message: string
  httpStatus: number
  category?: string
  details?: unknown
  requestId?: string
}

interface FailedResponse {
  status: number
  headers: { get(name: string): string | null }
  json(): Promise<unknown>
}

export async function readBackendError(response: FailedResponse): Promise<BackendError> {
  const requestId = response.headers.get('x-request-id')?.trim()
  const body = await response.json().catch(() => null)
  return parseErrorEnvelope(body, response.status, requestId)
}

export function parseErrorEnvelope(body: unknown, httpStatus: number, requestId?: string): BackendError {
  const { error, detail } = errorEnvelopeSchema.parse(body)
  return {
    code: (error ? error.code : detail) ?? 'unknown',
    message: (error ? error.message : detail) ?? `HTTP ${httpStatus}`,
    httpStatus,
    ...(error?.category && { category: error.category }),
    ...(error?.details != null && { details: error.details }),
    ...(requestId && { requestId }),
  }
}

const embeddedMembers = {
  code: lenient(z.string()),
  category: lenient(z.string()),
  message: lenient(z.string()),
  details: lenient(z.record(z.string(), z.unknown())),
}
const embeddedErrorSchema = z.object({ ...embeddedMembers, error: lenient(z.object(embeddedMembers)) })

export interface EmbeddedErrorInfo {
  code: string | null
  category: string | null
  message: string | null
  details: Record<string, unknown> | null
}

/** Finds the JSON error object inside a text, such as the message of a failed request to the runtime. */
export function parseEmbeddedErrorJson(text: string | null | undefined): EmbeddedErrorInfo {
  const outer = embeddedErrorSchema.safeParse(parseJson(text?.match(/\{.*\}/s)?.[0])).data
  const inner = outer?.error
  return {
    code: outer?.code ?? inner?.code ?? null,
    category: outer?.category ?? inner?.category ?? null,
    message: outer?.message ?? inner?.message ?? null,
    details: outer?.details ?? inner?.details ?? null,
  }
}

function parseJson(json: string | undefined): unknown {
  try {
    return json && JSON.parse(json)
  } catch {
    return null
  }
}
