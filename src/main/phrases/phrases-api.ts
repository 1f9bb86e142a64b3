import { z } from 'zod'
import type { BackendError } from '#shared/errors/envelope'
import type { PendingPhraseOperation } from '#shared/phrases/records'
import type { AccountTask } from '../backend/account-tasks'
import type { BackendRequest } from '../backend/backend-client'
import { parseBackendError } from '../backend/backend-error'
import { remotePhraseGroupSchema, remotePhraseSchema } from '../database/remote-phrases'
import { toPhraseWireOp } from './push-format'

const REQUEST_TIMEOUT_MS = 20_000
const CHANGES_PER_PAGE = 100
/** The code of a refusal: the back end keeps no more phrases or groups of this user. */
export const CLOUD_LIMIT = 'phrases_limit_reached'

const changesPageSchema = z.object({
  phrases: z.array(remotePhraseSchema),
  groups: z.array(remotePhraseGroupSchema),
  /** How far these changes reach. */
  cursor: z.number().int(),
  has_more: z.boolean(),
})

/** What the back end has now, in place of what was sent. */
const storedRecordSchema = z.object({
  group: remotePhraseGroupSchema.optional(),
  phrase: remotePhraseSchema.optional(),
})
const conflictSchema = storedRecordSchema.catch({})

const batchReplySchema = z.object({
  results: z.array(
    storedRecordSchema.extend({
      index: z.number(),
      status: z.number(),
      error: z.object({ code: z.string().default(''), details: conflictSchema }).optional(),
    }),
  ),
})

/** How the back end took one operation. */
export interface PushAnswer extends z.infer<typeof storedRecordSchema> {
  operation: PendingPhraseOperation
  /** 200 when it was accepted, 409 when somebody else has changed the record, 404 when there is none. */
  status: number
  code?: string
}

/** The back end gave no answer to use, or refused the whole request. */
export class PhrasesRequestError extends Error {
  override readonly name = 'PhrasesRequestError'

  constructor(
    /** Without an answer its status is 0. */
    readonly failure: BackendError,
    cause?: unknown,
  ) {
    super(`${failure.httpStatus} ${failure.code}`, { cause })
  }
}

/** The phrases that the back end has of one user. */
export class PhrasesApi {
  readonly #task: AccountTask

  constructor(task: AccountTask) {
    this.#task = task
  }

  fetchChanges(cursor: number): Promise<z.infer<typeof changesPageSchema>> {
    return this.#request(`/v1/phrases/changes?cursor=${cursor}&limit=${CHANGES_PER_PAGE}`, changesPageSchema)
  }

  async push(operations: PendingPhraseOperation[]): Promise<PushAnswer[]> {
    const [operation] = operations
    if (operation && operations.length === 1) return [await this.#pushOne(operation)]
    const body = { operations: operations.map(toPhraseWireOp) }
    const { results } = await this.#request('/v1/phrases/batch', batchReplySchema, { method: 'POST', body })
    return results.flatMap(({ index, error, ...result }) => {
      const operation = operations[index]
      return operation ? { operation, code: error?.code, ...error?.details, ...result } : []
    })
  }

  async #pushOne(operation: PendingPhraseOperation): Promise<PushAnswer> {
    const { op, id, ...body } = toPhraseWireOp(operation)
    const path = `/v1/${operation.kind === 'group' ? 'phrase-groups' : 'phrases'}/${encodeURIComponent(id)}`
    try {
      const stored =
        operation.op === 'put'
          ? await this.#request(path, storedRecordSchema, { method: 'PUT', body })
          : await this.#request(`${path}?base_version=${operation.baseVersion}`, storedRecordSchema, {
              method: 'DELETE',
            })
      return { operation, status: 200, ...stored }
    } catch (error) {
      if (!(error instanceof PhrasesRequestError)) throw error
      const { httpStatus: status, details } = error.failure
      if (status !== 404 && status !== 409) throw error
      return { operation, status, ...conflictSchema.parse(details) }
    }
  }

  async #request<Reply>(
    path: string,
    schema: z.ZodType<Reply>,
    request: Pick<BackendRequest, 'method' | 'body'> = {},
  ): Promise<Reply> {
    let refusal: BackendError
    try {
      const response = await this.#task.request(path, { ...request, timeoutMs: REQUEST_TIMEOUT_MS })
      if (response.ok) return schema.parse(await response.json())
      refusal = await parseBackendError(response)
    } catch (error) {
      throw new PhrasesRequestError({ code: 'network_error', message: String(error), httpStatus: 0 }, error)
    }
    throw new PhrasesRequestError(refusal)
  }
}
