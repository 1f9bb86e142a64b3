/*
 * Builds the record of a stopped dictation in two steps. markStopMoment takes what is known at the
 * click, and createStoppedDictation later adds settings, tokens and target and derives the polish
 * task from them. A destination, meaning another feature that takes the text, decides first: it
 * rules out writing and asks for a mere correction. Without one, the purpose and action of the
 * session choose the output mode.
 */
import type { DictationSession, InsertTargetState } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import type { Dictation } from '../../base/dictation'
import type { SessionStopOptions } from '../../base/dictation-records'
import type { RequestTokens } from '../../base/host'
import type { TextDestination } from '../../base/text-destination'
import { appContextFromTarget } from '../backend/app-context'
import type { PolishTask } from '../backend/polish'
import { createPolishStreamState } from '../backend/polish-state'
import { readClipboardText } from '../delivery/insertion'
import { StopLog } from '../stop-log'
import type { StopMoment, StoppedDictation } from '../stopped-dictation'

/**
 * Waits for nothing. The clipboard read starts here and stays a promise, for whoever needs it to
 * await.
 */
export function markStopMoment(
  dictation: Dictation,
  session: DictationSession,
  destination: TextDestination | null,
  options: SessionStopOptions,
): StopMoment {
  const { sessionId } = dictation
  return {
    dictation,
    sessionId,
    session,
    destination,
    options,
    clipboardBefore: readClipboardText(),
    log: new StopLog(sessionId),
  }
}

export function createStoppedDictation(
  moment: StopMoment,
  settings: UserSettings,
  tokens: RequestTokens | null,
  target: InsertTargetState | null,
): StoppedDictation {
  // The moment is spread into the result, so the clipboard read and the log begun at the stop are
  // carried on, not begun anew.
  const { session, destination } = moment
  const isNoteEdit = session.purpose === 'edit-selection' && session.selectionSource === 'note-editor'
  return {
    ...moment,
    settings,
    tokens,
    isWriting: !destination && isWritingSession(session),
    isNoteEdit,
    task: {
      ...taskOf(moment, settings),
      profession: DEFAULT_PROFESSION,
      appContext: tokens && appContextFromTarget(target),
    },
    stream: createPolishStreamState(),
  }
}

/**
 * A selection edit is writing whatever its action says.
 */
function isWritingSession({ purpose, action }: DictationSession): boolean {
  return purpose === 'edit-selection' || action === 'write'
}

function taskOf(
  { session, destination }: StopMoment,
  settings: UserSettings,
): Omit<PolishTask, 'profession'> {
  const { punctuationMode, translationTargetLanguage: targetLanguage } = settings
  // Other features want the words as they were said.
  if (destination) return { outputMode: 'correction', punctuationMode }
  // Asked only after the destination, in step with isWriting above. The user's punctuation setting
  // does not count here. A selection of mere blanks becomes undefined, and a real one keeps its
  // outer spaces, because trim() only serves the test.
  if (isWritingSession(session)) {
    return {
      outputMode: 'write',
      punctuationMode: 'full',
      selectedText: session.selectedText?.trim() ? session.selectedText : undefined,
      clientLocalDate: localDate(new Date()),
      clientTimezone: Intl.DateTimeFormat().resolvedOptions().timeZone?.trim() || undefined,
    }
  }
  return session.action === 'translate'
    ? { outputMode: 'translate', punctuationMode, targetLanguage }
    : { outputMode: 'structure', punctuationMode }
}

/** As in 2026-01-31. */
function localDate(now: Date): string {
  // Taken from the local calendar; toISOString() would give the UTC day, which can differ around
  // midnight. Months count from 0, so January gives 0 + 1 = 1.
  const parts = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  // 2026, 1 and 31 become '2026', '01' and '31'.
  return parts.map(part => String(part).padStart(2, '0')).join('-')
}
