import type { z } from 'zod'
import type { BackendError } from '#shared/errors/envelope'
import { parseBackendError } from './backend-error'

/**
 * Reads the data of a response, or its error when the status isn't 2xx. Data that doesn't match the schema
 * throws, as a network failure does.
 */
export async function readReply<Reply>(
  response: Response,
  schema: z.ZodType<Reply>,
): Promise<Reply | BackendError> {
  return response.ok ? schema.parse(fromWireFormat(await response.json())) : parseBackendError(response)
}

/**
 * Converts data from the back end: names from snake_case to camelCase, and `null` members are left out, since
 * the application's records have defaults for them.
 */
export function fromWireFormat(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(fromWireFormat)
  if (typeof value !== 'object' || value === null) return value
  const members = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(members.map(([name, member]) => [camelCase(name), fromWireFormat(member)]))
}

const camelCase = (name: string) => name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
