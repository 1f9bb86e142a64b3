// Decides whether anything was said in a stopped dictation, and whether to request a lost text again.
import { BackendPolishError } from '../backend/errors'

/** For how long, and how often, a text that the speech stream didn't deliver is requested again. */
export const REALTIME_RECOVERY_WINDOW_MS = 30_000
export const REALTIME_RECOVERY_POLL_MS = 2_000

/** Errors after which the back end may still know the text, since it may have received all speech. */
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
  /** The text that was recognised while the user was speaking. */
  partialText: string
}): TranscriptKind {
  if (hasWords(transcript.cleanedText)) return 'success'
  const wasHeard = transcript.audioActivityDetected || transcript.partialText.trim() !== ''
  return wasHeard ? 'empty-asr-error' : 'silence'
}

/** Returns false for punctuation alone, since speech recognition often turns noise into punctuation. */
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
