import { ChevronDown, ChevronUp } from 'lucide-react'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { useSelected } from '../../base/useSelected'
import { RecordingPlayer } from '../../recordings/RecordingPlayer'
import { Button } from '../../widgets/Button'
import type { NotesPageStore } from '../page-state'
import './NoteOrigin.css'

/** Where a dictated note comes from: the words as they were recognised, and the sound. */
export function NoteOrigin({ note, store }: { note: NoteEntry; store: NotesPageStore }) {
  const { t } = useI18n()
  const isRawShown = useSelected(store, ({ surface }) => surface.mode === 'editor' && surface.showRaw)
  const hasOtherWords = note.rawText !== '' && note.rawText !== note.finalText
  if (!hasOtherWords && !note.hasAudio) return null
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
      {hasOtherWords && isRawShown && <p className="note-origin__words">{note.rawText}</p>}
      {note.hasAudio && <RecordingPlayer sessionId={note.sessionId} source="note" />}
    </aside>
  )
}
