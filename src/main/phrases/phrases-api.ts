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
/** Error code of the back end when the user's account can hold no more phrases or groups. */
export const CLOUD_LIMIT = 'phrases_limit_reached'

const changesPageSchema = z.object({
  phrases: z.array(remotePhraseSchema),
  groups: z.array(remotePhraseGroupSchema),
  /** End of this page in the account's history of changes. The next request continues there. */
  cursor: z.number().int(),
  has_more: z.boolean(),
})

/** The phrase or group as the back end has it after a request. It can differ from the one that was sent. */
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

/** The back end's result for one change of a phrase or group. */
export interface PushAnswer extends z.infer<typeof storedRecordSchema> {
  operation: PendingPhraseOperation
  /** 200: accepted. 409: the phrase or group was changed elsewhere meanwhile. 404: it doesn't exist. */
  status: number
  code?: string
}

/** Thrown when the back end sends no usable answer, or refuses the request as a whole. */
export class PhrasesRequestError extends Error {
  override readonly name = 'PhrasesRequestError'

  constructor(
    /** The back end's error. Its `httpStatus` is 0 when there was no usable answer. */
    readonly failure: BackendError,
    cause?: unknown,
  ) {
    super(`${failure.httpStatus} ${failure.code}`, { cause })
  }
}

/** Requests for the phrases that the back end stores for one user. */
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
