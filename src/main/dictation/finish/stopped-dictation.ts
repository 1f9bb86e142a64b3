// A dictation on its way to a text, from the click that stopped it on.
import type { DictationSession, InsertTargetState } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import type { SessionStopOptions } from '../../base/dictation-records'
import type { RequestTokens } from '../../base/host'
import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { TextDestination } from '../../base/text-destination'
import type { PolishTask } from '../backend/polish'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { appContextFromTarget } from '../start/app-context'
import { readClipboardText } from './insertion'
import { createPolishStreamState, type PolishStreamState } from './polish-state'
import { StopLog } from './stop-log'

export interface StoppedDictation {
  readonly sessionId: string
  /** As it was at the stop. */
  readonly session: DictationSession
  /** The feature that takes the text, or null when it goes where the dictation itself brings it. */
  readonly destination: TextDestination | null
  readonly options: SessionStopOptions
  readonly settings: UserSettings
  /** Null when nobody is signed in: then there is no polish, only what was recognised. */
  readonly tokens: RequestTokens | null
  readonly task: PolishTask
  /** The back end writes what was asked for, instead of writing down what was said. */
  readonly isWriting: boolean
  /** A selection in the application's own note editor, which puts the text in its place itself. */
  readonly isNoteEdit: boolean
  /** What the user saw of their words when they stopped. */
  readonly spokenText: string
  /** Read while the text is on its way, which the insertion would have to wait for otherwise. */
  readonly clipboardBefore: Promise<string>
  /** Grows until the stop is answered. */
  readonly stream: PolishStreamState
  readonly log: StopLog
  /** False once the user has cancelled or begun anew: what is left of this dictation changes nothing any more. */
  isCurrent(): boolean
  /** The computer gets its sound back. Nobody waits for it, and a newer dictation keeps its silence. */
  releaseMute(): void
}

/** What can be said of a stop at once. */
export type StopMoment = Pick<
  StoppedDictation,
  | 'session'
  | 'destination'
  | 'options'
  | 'log'
  | 'spokenText'
  | 'clipboardBefore'
  | 'isCurrent'
  | 'releaseMute'
>

export function markStopMoment(
  session: DictationSession,
  destination: TextDestination | null,
  lifecycleToken: number,
  options: SessionStopOptions,
): StopMoment {
  const { activeSystemAudioMute: mute, activePartialText } = mainState
  return {
    session,
    destination,
    options,
    log: new StopLog(session.sessionId),
    spokenText: activePartialText ?? '',
    clipboardBefore: readClipboardText(),
    isCurrent: () => isSessionTokenCurrent(lifecycleToken),
    releaseMute() {
      releaseActiveSystemAudioMute(mute).catch(error =>
        console.warn('[nuv] restore audio after dictation failed', error),
      )
    },
  }
}

export function createStoppedDictation(
  moment: StopMoment,
  settings: UserSettings,
  tokens: RequestTokens | null,
  target: InsertTargetState | null,
): StoppedDictation {
  const { session, destination } = moment
  const isNoteEdit = session.purpose === 'edit-selection' && session.selectionSource === 'note-editor'
  return {
    ...moment,
    sessionId: session.sessionId,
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
  const parts = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  return parts.map(part => String(part).padStart(2, '0')).join('-')
}
