import { ChevronDown, ChevronUp } from 'lucide-react'
import { useMemo } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { htmlToPlainText } from '#shared/text/html-to-text'
import { useI18n } from '../../base/i18n'
import { useSelected } from '../../base/useSelected'
import { RecordingPlayer } from '../../recordings/RecordingPlayer'
import { Button } from '../../widgets/Button'
import type { NotesPageStore } from '../page-state'
import { useTextAfterPause } from './useTextAfterPause'
import './NoteOrigin.css'

interface NoteOriginProps {
  note: NoteEntry
  isInTrash: boolean
  store: NotesPageStore
}

/** Where a dictated note comes from: its transcript, if that differs from the text, and its recording. */
export function NoteOrigin({ note, isInTrash, store }: NoteOriginProps) {
  const { t } = useI18n()
  const isRawShown = useSelected(store, ({ surface }) => surface.mode === 'editor' && surface.showRaw)
  const { rawText } = note
  const finalText = useTextAfterPause(note.finalText)
  const hasOtherWords = useMemo(
    () => rawText !== '' && rawText.trim() !== htmlToPlainText(finalText),
    [rawText, finalText],
  )
  // A recording in the trash can't be played until its note is restored.
  const isHeard = note.hasAudio && !isInTrash
  if (!hasOtherWords && !isHeard) return null
  return (
    <aside className="note-origin">
      {hasOtherWords && (
        <Button
          size="sm"
          variant="ghost"
          aria-expanded={isRawShown}
          onClick={() => store.send({ type: 'surface.toggleRaw' })}
        >
          {t('原文对比')}
          {isRawShown ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
        </Button>
      )}
      {hasOtherWords && isRawShown && <p className="note-origin__words">{rawText}</p>}
      {isHeard && <RecordingPlayer sessionId={note.sessionId} source="note" />}
    </aside>
  )
}
