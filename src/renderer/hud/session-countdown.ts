import type { DictationSession } from '#shared/dictation/records'

const WARNING_SECONDS = 20
const ENDING_SECONDS = 10

/** How close a recording is to its time limit. `changesAt`: when that changes next, in ms since 1970. */
export type SessionCountdown =
  | { phase: 'unlimited' | 'ending'; changesAt: null }
  | { phase: 'before-warning'; changesAt: number }
  | { phase: 'countdown'; seconds: number; changesAt: number }

export function sessionCountdown(
  session: Pick<DictationSession, 'startedAt' | 'maxSessionSeconds'> | null,
  now: number,
): SessionCountdown {
  const limit = session?.maxSessionSeconds ?? 0
  const start = Date.parse(session?.startedAt ?? '')
  if (limit <= 0 || Number.isNaN(start)) return { phase: 'unlimited', changesAt: null }

  const end = start + limit * 1000
  const seconds = Math.min(limit, Math.ceil((end - now) / 1000))
  if (seconds > WARNING_SECONDS) return { phase: 'before-warning', changesAt: end - WARNING_SECONDS * 1000 }
  if (seconds <= ENDING_SECONDS) return { phase: 'ending', changesAt: null }
  return { phase: 'countdown', seconds, changesAt: end - (seconds - 1) * 1000 }
}
