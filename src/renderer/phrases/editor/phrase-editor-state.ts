import { normalizePhraseShortcut, normalizePhraseText, type Phrase } from '#shared/phrases/records'
import type { PhraseBatchCreateRequest, PhraseCreateRequest } from '#shared/phrases/requests'
import type { EditorMode } from '../phrases-page-state'
import { parseBatchPhrases } from './batch-lines'

/** What was entered, as it was entered. */
export interface PhraseEditorState {
  mode: EditorMode
  text: string
  /** Null for the code that is made from the text. */
  shortcut: string | null
  /** Empty for none. */
  groupId: string
  isPinned: boolean
}

/** A new phrase begins in the group that is shown. */
export function initialPhraseEditorState(
  mode: EditorMode,
  editing: Phrase | null,
  shownGroupId: string | null,
): PhraseEditorState {
  const { text = '', shortcut = null, groupId = shownGroupId, isPinned = false } = editing ?? {}
  return { mode, text, shortcut: shortcut || null, groupId: groupId ?? '', isPinned }
}

export function canSubmitPhraseEditor({ mode, text }: PhraseEditorState): boolean {
  return mode === 'single' ? normalizePhraseText(text) !== null : parseBatchPhrases(text).items.length > 0
}

export function phraseOf({ text, shortcut, groupId, isPinned }: PhraseEditorState): PhraseCreateRequest {
  return { text, shortcut: normalizePhraseShortcut(shortcut), groupId: groupId || null, isPinned }
}

export function batchOf({ text, groupId }: PhraseEditorState): PhraseBatchCreateRequest {
  return { items: parseBatchPhrases(text).items, groupId: groupId || null }
}
