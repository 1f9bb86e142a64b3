// Reads the back end's error responses. Messages are kept as they are: the sign-in screen has its own texts
// for known codes, and shows the message only for others.
import type { BackendError } from '#shared/errors/envelope'

export function isBackendError(value: unknown): value is BackendError {
  return isRecord(value) && 'httpStatus' in value
}

export async function parseBackendError(response: Response): Promise<BackendError> {
  const body: unknown = await response.json().catch(() => null)
  const told = body === null ? { code: 'unknown', message: response.statusText } : readBody(body)
  return { ...told, httpStatus: response.status }
}

type ToldError = Omit<BackendError, 'httpStatus'>

function readBody(body: unknown): ToldError {
  const { error, detail } = isRecord(body) ? body : {}
  if (isRecord(error)) return readError(error)
  if (Array.isArray(detail) && detail.length > 0) {
    const { field, message } = readInvalidField(detail)
    return { code: `validation_error:${field}`, message }
  }
  if (isRecord(detail)) return { code: asText(detail.code) || 'unknown', message: asText(detail.message) }
  if (typeof detail === 'string' && detail) return { code: detail, message: detail }
  return { code: 'unknown', message: JSON.stringify(body) }
}

function readError({ code, message, details }: Record<string, unknown>): ToldError {
  const told = { code: asText(code) || 'unknown', message: asText(message) }
  if (typeof details !== 'object' || details === null) return told
  if (told.code !== 'validation_error' || !Array.isArray(details)) return { ...told, details }
  const invalid = readInvalidField(details)
  return {
    code: invalid.field ? `validation_error:${invalid.field}` : told.code,
    message: invalid.message || told.message,
    details,
  }
}

/** Returns the first invalid field that the back end names, with its message. */
function readInvalidField([first]: unknown[]): { field: string; message: string } {
  const { loc, msg } = isRecord(first) ? first : {}
  return { field: Array.isArray(loc) ? asText(loc.at(-1)) : '', message: asText(msg) }
}

const asText = (value: unknown) => (value == null ? '' : String(value))

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
