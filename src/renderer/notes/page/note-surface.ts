import { type CorrectionState, isUnchanged } from '../../correction/inline-correction'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'

export type AiWork = Pick<CorrectionState, 'status' | 'source' | 'mode' | 'originalText' | 'displayText'>

/** What stands where the note's text is. */
export type NoteSurface = 'editor' | 'source' | 'streamed' | 'difference'

/**
 * A rewritten selection is shown in the editor, a rewritten note in place of it. Until there is something new to
 * read, the note itself stays in view.
 */
export function noteSurface(work: AiWork, mode: NoteEditorMode): NoteSurface {
  const isNewText = hasNewText(work) && !isSelectionScopedCorrection(work)
  if (isNewText && work.status === 'loading') return 'streamed'
  if (isNewText && work.status === 'done') return 'difference'
  return mode === 'source' ? 'source' : 'editor'
}

/** While AI writes, and until the user has decided about its result, nobody may change the note. */
export function holdsNote(work: AiWork): boolean {
  return work.status === 'loading' || (work.status === 'done' && hasNewText(work))
}

export function isSelectionScopedCorrection({ source, mode }: Pick<AiWork, 'source' | 'mode'>): boolean {
  return source === 'voice-edit' || mode === 'note-format'
}

export function hasNewText(work: Pick<AiWork, 'originalText' | 'displayText'>): boolean {
  return work.displayText.trim() !== '' && !isUnchanged(work)
}
