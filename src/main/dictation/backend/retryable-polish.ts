// Decides whether the user can retry a failed polish, and builds the record that the retry needs.
import { isSessionLimitCode } from '#shared/errors/classify'
import type { Dictation } from '../../base/dictation'
import type { RetryablePolishRecord } from '../../base/dictation-records'
import type { PolishTask } from './polish'

const RETRYABLE_POLISH_TTL_MS = 600_000

const NON_RETRYABLE_POLISH_CODES: readonly string[] = [
  'write_length_exceeded',
  'polish_no_effective_content',
  'polish_needs_language_model',
  'model_access_refused',
  'unauthorized',
  'invalid_token',
  'invalid_token_type',
  'session_expired',
  'device_revoked',
  'refresh_revoked',
  'device_mismatch',
  'email_not_verified',
  'protocol_error',
  'asr_session_not_found',
  'asr_session_missing',
  'asr_transcript_missing',
  'invalid_session_id',
]

export function isRetryablePolishFailure(code: string | undefined, category: string): boolean {
  return category !== 'auth' && category !== 'policy' && !NON_RETRYABLE_POLISH_CODES.includes(code ?? '')
}

export function isRetryableWriteFailure(code: string | undefined): boolean {
  return !isSessionLimitCode(code) && !NON_RETRYABLE_POLISH_CODES.includes(code ?? '')
}

/**
 * Builds the record with which the user can retry a failed polish. `null` when the dictation has no speech
 * session at the back end, and so no transcript there.
 */
export function retryablePolishOf(
  { sessionId, backendSessionId }: Dictation,
  task: PolishTask,
  fallbackText: string,
): RetryablePolishRecord | null {
  if (!backendSessionId) return null
  return {
    ...task,
    sessionId,
    backendSessionId,
    fallbackText,
    expiresAt: Date.now() + RETRYABLE_POLISH_TTL_MS,
  }
}
