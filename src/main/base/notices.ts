// The one short message that the HUD may show: an error, a piece of information or a success.
import type { ErrorCategory, ErrorSeverity, HudNotice } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from './host'
import { mainState } from './state'

/** How long a notice stays, in milliseconds. */
export const NOTICE_DURATIONS: Record<ErrorCategory, Record<ErrorSeverity, number>> = {
  quota: { terminal: 8000, transient: 4000 },
  auth: { terminal: 5500, transient: 3500 },
  'rate-limit': { terminal: 3500, transient: 2500 },
  connection: { terminal: 3500, transient: 2500 },
  upstream: { terminal: 4000, transient: 3500 },
  policy: { terminal: 5000, transient: 4500 },
  config: { terminal: 4000, transient: 3000 },
  save: { terminal: 4000, transient: 4000 },
  'capsule-drop': { terminal: 2500, transient: 2500 },
  generic: { terminal: 3000, transient: 2500 },
}

/**
 * Durations in milliseconds of notices that are shown for a longer or shorter time than their category says.
 */
export const NOTICE_MS = {
  dictationRefused: 3000,
  phoneIsAway: 2500,
  nothingToWrite: 2500,
  noTranscript: 3000,
  unpolished: 2000,
  polishCopied: 2500,
  textCopied: 3000,
  selectionUnchanged: 3000,
  noteSaved: 1800,
  noteLost: 3000,
  historyLost: 4000,
  searchLimited: 3000,
  searchFailed: 4000,
  notesLocked: 3000,
  droppedNowhere: 1400,
  phoneFailed: 3000,
  /** Shown for long, because the notice says how to get hotkeys that work in all applications. */
  keysHidden: 8000,
  /** Shown for long, because the notice says how to get a language model. */
  modelMissing: 8000,
  /** Shown for long, because the notice appears when the user has just come back to the computer. */
  endedWhileAway: 6000,
  shownByDeveloper: 10_000,
  polishErrorOfDeveloper: 2000,
}

/** Duration in milliseconds that was requested for the latest notice. */
let shownMs = 0

/** Additional time for a notice that also says where the user's words are. */
const READING_WORDS_IN_MS = 1500

/**
 * A notice about work in progress is removed after this time, even if the work goes on: no user believes it
 * for longer.
 */
const LONGEST_WORK_MS = 90_000

type NoticeContent = Omit<HudNotice, 'presentation'>

/** Shows a notice in place of the previous one, and removes it after the given time. */
export function showNotice(notice: HudNotice, duration = noticeDuration(notice)): void {
  stopNoticeTimer()
  shownMs = duration
  mainState.hudNotice = notice
  broadcastSessionSnapshot()
  const readingTime = notice.wordsIn ? duration + READING_WORDS_IN_MS : duration
  mainState.hudNoticeTimer = setTimeout(() => {
    mainState.hudNoticeTimer = null
    if (mainState.hudNotice === notice) clearHudNotice({ broadcast: true })
  }, readingTime)
}

/** Shows a notice in the HUD, whose buttons can be clicked meanwhile. */
export function showNoticeInHud(notice: NoticeContent, duration?: number): void {
  showNotice({ ...notice, presentation: 'hud' }, duration)
}

/** Shows a notice that lets clicks through to the window below it, except during a dictation. */
export function showNoticeGlobally(notice: NoticeContent, duration?: number): void {
  showNotice({ ...notice, presentation: 'global-notice' }, duration)
}

/**
 * Shows a message until the work is finished, another notice replaces it or LONGEST_WORK_MS is over. While it
 * is shown, the Escape key aborts the work.
 */
export async function showNoticeDuring<Result>(
  message: string,
  work: (givenUp: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const notice: HudNotice = { kind: 'info', message, presentation: 'global-notice' }
  const control = new AbortController()
  mainState.noticedWork = { notice, giveUp: () => control.abort() }
  showNotice(notice, LONGEST_WORK_MS)
  try {
    return await work(control.signal)
  } finally {
    if (mainState.hudNotice === notice) clearHudNotice({ broadcast: true })
  }
}

/** Returns the work that the current notice reports and that can be aborted; `null` when there is none. */
export function noticedWork(): typeof mainState.noticedWork {
  const { noticedWork: work, hudNotice } = mainState
  return work?.notice === hudNotice ? work : null
}

/**
 * Adds to the current notice about a problem of a dictation where the user's words are, such as the history.
 */
export function sayWhereWordsAre(
  wordsIn: HudNotice['wordsIn'],
  presentation: HudNotice['presentation'] = 'hud',
): void {
  const { hudNotice } = mainState
  if (hudNotice?.presentation !== presentation || hudNotice.kind === 'success') return
  showNotice({ ...hudNotice, wordsIn }, Math.max(shownMs, noticeDuration(hudNotice)))
}

export function clearHudNotice({ broadcast = false } = {}): void {
  stopNoticeTimer()
  if (!mainState.hudNotice) return
  mainState.hudNotice = null
  if (broadcast) broadcastSessionSnapshot()
}

function stopNoticeTimer(): void {
  if (mainState.hudNoticeTimer) clearTimeout(mainState.hudNoticeTimer)
  mainState.hudNoticeTimer = null
}

function noticeDuration({ category = 'generic', severity = 'transient' }: HudNotice): number {
  return NOTICE_DURATIONS[category][severity]
}
