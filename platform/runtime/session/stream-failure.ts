import { closeCode } from '../../speech/protocol'
import { RuntimeFailure } from '../failure'
import type { StreamEnd } from '../stream/speech-pipe'
import type { StreamResult } from '../stream/speech-stream'

const CODES: Record<number, string> = {
  [closeCode.serverError]: 'server_error',
  [closeCode.tokenRefused]: 'session_token_expired',
  [closeCode.protocolError]: 'protocol_error',
  [closeCode.concurrentLimit]: 'concurrent_limit',
  [closeCode.warmExpired]: 'warm_expired',
}

/** The error for a stopped stream that has brought no result; `null` when it has brought one. */
export function failureOfStream({ end, isTranscriptWhole, polished, polishError }: StreamResult) {
  const isAnswered = polished !== null || polishError !== null
  if (isAnswered || (isTranscriptWhole && end.code === closeCode.normal)) return null
  return new RuntimeFailure(codeOfEnd(end), `The speech stream ended: ${end.reason || end.code}`, {
    category: end.category ?? 'connection',
    details: end.details,
    status: 502,
  })
}

function codeOfEnd({ code, reason, error_code }: StreamEnd): string {
  if (error_code) return error_code
  // Uses the reason for closing the stream as the error code, unless it is a sentence.
  return /^[a-z]+(_[a-z]+)*$/.test(reason) ? reason : (CODES[code] ?? 'connection_lost')
}
