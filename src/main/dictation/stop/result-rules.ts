// What a stopped dictation has brought, and what can still be done when its stream was lost.
import { BackendPolishError } from '../backend/errors'

/** How long the back end is asked for a result that the stream didn't bring, and how often. */
export const REALTIME_RECOVERY_WINDOW_MS = 30_000
export const REALTIME_RECOVERY_POLL_MS = 2_000

/** The back end may have heard everything and know the text. */
const RECOVERABLE_STOP_ERRORS = [
  'timeout',
  'channel_closed',
  'connection_lost',
  'connection_error',
  'server_error',
  'unknown',
]

export type TranscriptKind = 'success' | 'empty-asr-error' | 'silence'

export function classifyTranscript(transcript: {
  cleanedText: string
  audioActivityDetected: boolean
  /** What the user saw of their words while they spoke. */
  partialText: string
}): TranscriptKind {
  if (hasWords(transcript.cleanedText)) return 'success'
  const wasHeard = transcript.audioActivityDetected || transcript.partialText.trim() !== ''
  return wasHeard ? 'empty-asr-error' : 'silence'
}

/** Recognisers make punctuation out of noise. */
export function hasWords(text: string): boolean {
  return /[^\s，。！？；：、…—,.!?;:]/.test(text)
}

export const isConnectionLoss = (errorCode = '') => RECOVERABLE_STOP_ERRORS.includes(errorCode)

export function shouldRecoverFromGateway(errorCode: string | undefined, stopSent: boolean): boolean {
  return isConnectionLoss(errorCode) && (stopSent || errorCode === 'timeout')
}

export function isRecoveryRetryable(error: unknown): boolean {
  if (!(error instanceof BackendPolishError)) return true
  const { httpStatus, code } = error
  if (httpStatus === 404) return code === 'asr_transcript_missing'
  return httpStatus === 409 || httpStatus === 429 || httpStatus >= 500
}
