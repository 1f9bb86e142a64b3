import type { DictationSession } from '#shared/dictation/records'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import { mainState } from '../../base/state'
import { appContextFromTarget } from '../backend/app-context'
import type { PolishTask } from '../backend/polish'
import { createPolishStreamState } from '../backend/polish-state'
import type { DictationServices } from '../collaborators'
import type { StopMoment, StoppedDictation } from '../stopped-dictation'
import { findTextPlace } from './text-place'

/** Reads what decides how the words are used: the settings, the sign-in and the focused window. */
export async function prepareStoppedDictation(
  { settings, signIn, runtime }: DictationServices,
  moment: StopMoment,
): Promise<StoppedDictation> {
  const [current, { accessToken, refreshToken }, { target, becomesNote }] = await Promise.all([
    settings.read().catch(() => DEFAULT_SETTINGS),
    signIn.read(),
    findTextPlace(runtime, moment),
  ])
  if (moment.dictation.isCurrent()) mainState.activeTarget = target
  const session = becomesNote ? { ...moment.session, action: 'note' as const } : moment.session
  return {
    ...moment,
    session,
    settings: current,
    tokens: accessToken ? { accessToken, refreshToken } : null,
    isWriting: !moment.destination && isWritingSession(session),
    isNoteEdit: session.purpose === 'edit-selection' && session.selectionSource === 'note-editor',
    task: {
      ...taskOf(moment, current),
      profession: DEFAULT_PROFESSION,
      appContext: accessToken ? appContextFromTarget(target) : null,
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
  // Features that take the text need the user's own words, only corrected.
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

/** The date in the user's time zone, like 2026-01-31. */
function localDate(now: Date): string {
  const parts = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  return parts.map(part => String(part).padStart(2, '0')).join('-')
}
