import type { z } from 'zod'
import type { BackendError } from '#shared/errors/envelope'
import { parseBackendError } from './backend-error'

/** A non-2xx answer gives its error; a 2xx answer of another form throws as a failing network does. */
export async function readReply<Reply>(
  response: Response,
  schema: z.ZodType<Reply>,
): Promise<Reply | BackendError> {
  return response.ok ? schema.parse(inOurTerms(await response.json())) : parseBackendError(response)
}

/** The back end writes snake_case, and null where our records have a default. */
export function inOurTerms(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inOurTerms)
  if (typeof value !== 'object' || value === null) return value
  const members = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(members.map(([name, member]) => [camelCase(name), inOurTerms(member)]))
}

const camelCase = (name: string) => name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
