import { normalizePhraseShortcut, normalizePhraseText, type Phrase } from '#shared/phrases/records'
import type { PhraseBatchCreateRequest, PhraseCreateRequest } from '#shared/phrases/requests'
import type { EditorMode } from '../phrases-page-state'
import { parseBatchPhrases } from './batch-lines'

/** The fields of the phrase editor, as the user filled them in. */
export interface PhraseEditorState {
  mode: EditorMode
  text: string
  /** The input code that the user has chosen; `null` for the default one, which is derived from the text. */
  shortcut: string | null
  /** Id of the phrase's group; empty for no group. */
  groupId: string
  isPinned: boolean
}

/** Returns the fields of an editor that opens. A new phrase starts in the group that the list shows. */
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
