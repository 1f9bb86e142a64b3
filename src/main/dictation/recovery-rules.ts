// What a dictation makes of a stop that didn't bring the text it should.
import { BackendPolishError } from './backend/errors'

/** The speech connection is gone, but the back end may have the text. */
const RECOVERABLE_STOP_ERRORS = [
  'timeout',
  'channel_closed',
  'connection_lost',
  'connection_error',
  'server_error',
  'unknown',
]

export function shouldRecoverFromGateway(errorCode: string | null | undefined, stopSent: boolean): boolean {
  if (!errorCode || !RECOVERABLE_STOP_ERRORS.includes(errorCode)) return false
  return stopSent || errorCode === 'timeout'
}

/** Whether asking the back end once more can bring the text. */
export function isRecoveryRetryable(error: unknown): boolean {
  if (!(error instanceof BackendPolishError)) return true
  const { httpStatus, code } = error
  if (httpStatus === 404) return code === 'asr_transcript_missing'
  return httpStatus === 409 || httpStatus === 429 || httpStatus >= 500
}

export type TranscriptOutcome = 'success' | 'empty-asr-error' | 'silence'

export function classifyTranscript(heard: {
  cleanedText: string
  audioActivityDetected: boolean
  partialText: string | null
}): TranscriptOutcome {
  if (/[^\s，。！？；：、…—,.!?;:]/u.test(heard.cleanedText)) return 'success'
  return heard.audioActivityDetected || heard.partialText?.trim() ? 'empty-asr-error' : 'silence'
}
