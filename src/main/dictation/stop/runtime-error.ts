// Finds the error code in the error messages of the runtime program.
import { parseEmbeddedErrorJson } from '#shared/errors/envelope'

/**
 * Known error codes. The first in the list that a message contains is used, so a code comes before the codes
 * that are parts of it.
 */
const RUNTIME_ERROR_CODES = [
  'polish_no_effective_content',
  'polish_rate_limited',
  'polish_stream_incomplete',
  'polish_output_truncated',
  'asr_session_max_length',
  'asr_concurrent_limit',
  'email_not_verified',
  'device_revoked',
  'session_expired',
  'device_mismatch',
  'device_busy',
  'content_filtered',
  'write_length_exceeded',
  'upstream_timeout',
  'upstream_error',
  'newapi_error',
  'session_token_expired',
  'concurrent_limit',
  'protocol_error',
  'timeout',
  'unauthorized',
]

const NOTHING_SAID = 'No effective speech content was detected in the transcript.'

export interface ParsedRuntimeError {
  code?: string
  category?: string
  message?: string
  details?: Record<string, unknown>
}

export function parseRuntimeError(text: string | null | undefined): ParsedRuntimeError {
  if (!text) return {}
  const embedded = parseEmbeddedErrorJson(text)
  const category = embedded.category ?? undefined
  const details = embedded.details ?? undefined
  const everything = `${text}\n${embedded.message ?? ''}`
  if (everything.includes(NOTHING_SAID)) {
    const code = 'polish_no_effective_content'
    return { code, category: category ?? 'config', message: embedded.message ?? text, details }
  }
  const code = embedded.code || RUNTIME_ERROR_CODES.find(known => everything.includes(known))
  return code
    ? { code, category, message: embedded.message ?? text, details }
    : { category, message: embedded.message ?? undefined, details }
}

export function runtimeErrorCode(text: string | null | undefined): string | undefined {
  return parseRuntimeError(text).code
}
