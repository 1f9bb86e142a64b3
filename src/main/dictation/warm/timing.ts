// Calculates how long a prepared speech session can be used, and when to prepare the next one.
import type { PrewarmedAsrSession } from '../../base/dictation-records'
import type { RealtimeAsrSession } from '../backend/realtime-session'

const WARM_TTL_MIN_MS = 20_000
const WARM_TTL_MAX_MS = 120_000
/** How long an open stream can be used for a dictation if the back end doesn't say. */
const WARM_READY_MAX_AGE_MS = 6_000
const WARM_READY_REFRESH_LEAD_MS = 2_000
/** A prepared speech session that expires within this time is no longer used. */
export const WARM_MIN_REMAINING_MS = 5_000

const WARM_RETRY_BASE_MS = 1_000
const WARM_RETRY_MAX_MS = 30_000
const WARM_PRECONNECT_RETRY_BASE_MS = 750
const WARM_PRECONNECT_RETRY_MAX_MS = 3_000

export function claimDeadlineMs({ protocol }: Pick<RealtimeAsrSession, 'protocol'>): number {
  const deadline = protocol?.warm_claim_deadline_ms ?? protocol?.warm_ready_max_age_ms ?? 0
  return deadline > 0 ? deadline : WARM_READY_MAX_AGE_MS
}

export function warmLifeMs(session: Pick<RealtimeAsrSession, 'protocol' | 'expires_in'>): number {
  const claimable = Math.min(Math.max(claimDeadlineMs(session), WARM_TTL_MIN_MS), WARM_TTL_MAX_MS)
  const valid = session.expires_in * 1_000 - WARM_MIN_REMAINING_MS
  return Math.max(Math.min(claimable, valid), WARM_MIN_REMAINING_MS)
}

/** The time at which a prepared session has to be replaced, so that a dictation always finds a usable one. */
export function warmRefreshAt(
  session: Pick<
    PrewarmedAsrSession,
    'expiresAt' | 'serverReadyAt' | 'serverReadyEvent' | 'serverReadyMaxAgeMs'
  >,
): number {
  const { expiresAt, serverReadyAt, serverReadyEvent, serverReadyMaxAgeMs } = session
  const isReady = serverReadyEvent && serverReadyAt !== null
  const readyUntil = isReady ? Math.min(expiresAt, serverReadyAt + serverReadyMaxAgeMs) : expiresAt
  return Math.min(readyUntil - WARM_READY_REFRESH_LEAD_MS, expiresAt - WARM_MIN_REMAINING_MS)
}

/** Delay before the next attempt to prepare a speech session, after this many unsuccessful ones. */
export function warmRetryDelay(attempts: number, isBusy: boolean): number {
  const [base, max] = isBusy
    ? [WARM_PRECONNECT_RETRY_BASE_MS, WARM_PRECONNECT_RETRY_MAX_MS]
    : [WARM_RETRY_BASE_MS, WARM_RETRY_MAX_MS]
  return Math.min(max, base * 2 ** (attempts - 1))
}
