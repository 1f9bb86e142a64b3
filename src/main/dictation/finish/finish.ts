// One stopped dictation on its way to a text, from the click that stopped it on.
import type { DictationSession, InsertTargetState } from '#shared/dictation/records'
import type { UserSettings } from '#shared/settings/schema'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import type { SessionStopOptions } from '../../base/dictation-records'
import type { RequestTokens } from '../../base/host'
import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { PolishTask } from '../backend/polish'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { appContextFromTarget } from '../start/app-context'
import { readClipboardText } from './insertion'
import { createPolishStreamState, type PolishStreamState } from './polish-state'
import { StopLog } from './stop-log'

export interface Finish {
  sessionId: string
  /** As it was at the stop. */
  session: DictationSession
  options: SessionStopOptions
  settings: UserSettings
  /** Null when nobody is signed in: then there is no polish, only what was recognised. */
  tokens: RequestTokens | null
  task: PolishTask
  /** The back end writes what was asked for, instead of writing down what was said. */
  isWriting: boolean
  /** A selection in the application's own note editor, which puts the text in its place itself. */
  isNoteEdit: boolean
  /** What the user saw of their words when they stopped. */
  spokenText: string
  /** Read while the text is on its way, which the insertion would have to wait for otherwise. */
  clipboardBefore: Promise<string>
  stream: PolishStreamState
  log: StopLog
  /** False once the user has cancelled or begun anew: what is left of this dictation changes nothing any more. */
  isCurrent(): boolean
  /** The computer gets its sound back. Nobody waits for it, and a newer dictation keeps its silence. */
  releaseMute(): void
}

/** What can be said of a stop at once. */
export type StopMoment = Pick<
  Finish,
  'session' | 'options' | 'log' | 'spokenText' | 'clipboardBefore' | 'isCurrent' | 'releaseMute'
>

export function markStopMoment(
  session: DictationSession,
  lifecycleToken: number,
  options: SessionStopOptions,
): StopMoment {
  const { activeSystemAudioMute: mute, activePartialText } = mainState
  return {
    session,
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

export function createFinish(
  moment: StopMoment,
  settings: UserSettings,
  tokens: RequestTokens | null,
  target: InsertTargetState | null,
): Finish {
  const { session } = moment
  const isNoteEdit = session.purpose === 'edit-selection' && session.selectionSource === 'note-editor'
  return {
    ...moment,
    sessionId: session.sessionId,
    settings,
    tokens,
    isWriting: isWritingSession(session),
    isNoteEdit,
    task: {
      ...taskOf(session, settings),
      profession: DEFAULT_PROFESSION,
      appContext: tokens && appContextFromTarget(target),
    },
    stream: createPolishStreamState(),
  }
}

function isWritingSession({ purpose, action }: DictationSession): boolean {
  return purpose === 'edit-selection' || action === 'write'
}

function taskOf(session: DictationSession, settings: UserSettings): Omit<PolishTask, 'profession'> {
  if (isWritingSession(session)) {
    return {
      outputMode: 'write',
      punctuationMode: 'full',
      selectedText: session.selectedText?.trim() ? session.selectedText : undefined,
      clientLocalDate: localDate(new Date()),
      clientTimezone: Intl.DateTimeFormat().resolvedOptions().timeZone?.trim() || undefined,
    }
  }
  const { punctuationMode, translationTargetLanguage: targetLanguage } = settings
  // Other features want the words as they were said.
  if (session.action === 'agent' || session.action === 'dealer') {
    return { outputMode: 'correction', punctuationMode }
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
