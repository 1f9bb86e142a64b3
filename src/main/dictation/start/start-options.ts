import type { SessionAction } from '#shared/dictation/records'
import type { NoteEditStart, PhoneCaptureReference, SessionStartOptions } from '../../base/dictation-records'

export type StartOptions = SessionStartOptions | NoteEditStart

export function isNoteEditStart(options: StartOptions): options is NoteEditStart {
  return 'noteEditTarget' in options
}

/** The phone or watch on which the user started the dictation; `undefined` if it was the computer. */
export function phoneCaptureOf(options: StartOptions): PhoneCaptureReference | undefined {
  return isNoteEditStart(options) ? undefined : options.phoneCapture
}

export function wantedAction(options: StartOptions): SessionAction | undefined {
  return isNoteEditStart(options) ? undefined : options.action
}
