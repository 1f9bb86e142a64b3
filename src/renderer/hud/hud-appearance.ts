import type { SessionState } from '#shared/dictation/records'
import { type HudStatusSource, hudSessionState } from '#shared/hud/status'

const SHOWN_STATES: ReadonlySet<SessionState> = new Set([
  'starting',
  'recording',
  'transcribing',
  'correcting',
  'inserting',
  'idle-recovered',
  'empty',
  'error',
])

export interface HudAppearance<Source> {
  phase: 'hidden' | 'visible' | 'exiting'
  /** What is drawn: a leaving pill keeps its last content. */
  shown: Source | null
  /** Grows each time the HUD appears anew. */
  cycle: number
}

export const HIDDEN: HudAppearance<never> = { phase: 'hidden', shown: null, cycle: 0 }

function hasSomethingToSay(source: HudStatusSource): boolean {
  return source.hudNotice !== null || SHOWN_STATES.has(hudSessionState(source))
}

/** What the newest snapshot makes of the HUD; the same record when it changes nothing. */
export function nextAppearance<Source extends HudStatusSource>(
  before: HudAppearance<Source>,
  newest: Source | null,
): HudAppearance<Source> {
  const { phase, shown, cycle } = before
  if (!newest || !hasSomethingToSay(newest)) {
    return phase === 'visible' ? { phase: 'exiting', shown, cycle } : before
  }
  if (phase === 'visible' && shown === newest) return before
  const appearsAnew = phase === 'hidden' || (phase === 'exiting' && newest.activeSession !== null)
  return { phase: 'visible', shown: newest, cycle: appearsAnew ? cycle + 1 : cycle }
}
