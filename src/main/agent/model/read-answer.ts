/*
 * Turns HTTP responses into checked data or a thrown error. A body can be read only once, so
 * readAnswer lets acceptAnswer read it for a failed status, and reads it itself otherwise.
 */
import { z } from 'zod'
import { fromWireFormat } from '../../backend/backend-reply'

/** Thrown when the back end answers a request of the agent with an error. */
export class HomeAgentApiError extends Error {
  override readonly name = 'HomeAgentApiError'
  readonly code: string
  readonly httpStatus: number

  constructor(code: string, message: string, httpStatus: number) {
    super(message)
    this.code = code
    this.httpStatus = httpStatus
  }
}

/**
 * Can't fail: an unreadable body arrives as null and gives two empty strings, which become, for
 * status 502, "unknown" and "HTTP 502".
 */
const errorSchema = z
  .object({ error: z.object({ code: z.string().catch(''), message: z.string().catch('') }) })
  .catch({ error: { code: '', message: '' } })

export async function acceptAnswer(response: Response): Promise<void> {
  if (response.ok) return
  const { error } = errorSchema.parse(await response.json().catch(() => null))
  throw new HomeAgentApiError(
    error.code || 'unknown',
    error.message || `HTTP ${response.status}`,
    response.status,
  )
}

export async function readAnswer<Answer>(response: Response, schema: z.ZodType<Answer>): Promise<Answer> {
  await acceptAnswer(response)
  return schema.parse(fromWireFormat(await response.json()))
}
