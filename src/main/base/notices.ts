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

/** Where a notice stays for another time than its category says. */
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
  /** It tells which key to press in place of another. */
  keysHidden: 8000,
  /** It tells how to get one. */
  modelMissing: 8000,
  /** Its reader has just come back. */
  endedWhileAway: 6000,
  shownByDeveloper: 10_000,
  polishErrorOfDeveloper: 2000,
}

/** How long the latest notice was to stay. */
let shownMs = 0

/** How much longer it takes to read also where the words are. */
const READING_WORDS_IN_MS = 1500

/** Nobody believes it any longer. */
const LONGEST_WORK_MS = 90_000

type NoticeContent = Omit<HudNotice, 'presentation'>

/** Takes the place of the notice before it. */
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

/** Its buttons can be clicked. */
export function showNoticeInHud(notice: NoticeContent, duration?: number): void {
  showNotice({ ...notice, presentation: 'hud' }, duration)
}

/** Clicks go through to what lies below. */
export function showNoticeGlobally(notice: NoticeContent, duration?: number): void {
  showNotice({ ...notice, presentation: 'global-notice' }, duration)
}

/** Until the work is over, unless something else is to be said meanwhile. As long as it is shown, Escape gives the work up. */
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

/** Null when the HUD shows no work that could be given up. */
export function noticedWork(): typeof mainState.noticedWork {
  const { noticedWork: work, hudNotice } = mainState
  return work?.notice === hudNotice ? work : null
}

/** Whoever is being told that their dictation has not gone as it should reads there where their words are. */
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
