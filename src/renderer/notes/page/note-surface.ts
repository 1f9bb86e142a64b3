import { type CorrectionState, isUnchanged } from '../../correction/inline-correction'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'

export type AiWork = Pick<CorrectionState, 'status' | 'source' | 'mode' | 'originalText' | 'displayText'>

/**
 * How the page shows a note: as formatted text, as Markdown, as the text that AI is writing, or as a
 * comparison of AI's text with the old one.
 */
export type NoteSurface = 'editor' | 'source' | 'streamed' | 'difference'

/**
 * A selection that AI has rewritten is shown within the editor, a rewritten note instead of the editor. Until
 * AI has written anything new, the note itself stays visible.
 */
export function noteSurface(work: AiWork, mode: NoteEditorMode): NoteSurface {
  const isNewText = hasNewText(work) && !isSelectionScopedCorrection(work)
  if (isNewText && work.status === 'loading') return 'streamed'
  if (isNewText && work.status === 'done') return 'difference'
  return mode === 'source' ? 'source' : 'editor'
}

/** Whether the note is locked: while AI is writing, and until the user has decided about the result. */
export function isNoteLocked(work: AiWork): boolean {
  return work.status === 'loading' || (work.status === 'done' && hasNewText(work))
}

export function isSelectionScopedCorrection({ source, mode }: Pick<AiWork, 'source' | 'mode'>): boolean {
  return source === 'voice-edit' || mode === 'note-format'
}

export function hasNewText(work: Pick<AiWork, 'originalText' | 'displayText'>): boolean {
  return work.displayText.trim() !== '' && !isUnchanged(work)
}
