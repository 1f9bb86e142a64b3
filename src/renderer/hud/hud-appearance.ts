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
  /** The content to render. While the HUD fades out, this stays the last snapshot with content. */
  shown: Source | null
  /** Counts how often the HUD has appeared. */
  cycle: number
}

export const HIDDEN: HudAppearance<never> = { phase: 'hidden', shown: null, cycle: 0 }

function hasSomethingToSay(source: HudStatusSource): boolean {
  return source.hudNotice !== null || SHOWN_STATES.has(hudSessionState(source))
}

/** The appearance of the HUD after a new snapshot. Returns the same object when nothing changes. */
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
