import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import type { NotesActions } from '../useNotesActions'

interface TrashToolsProps {
  note: NoteEntry
  actions: Pick<NotesActions, 'restore' | 'confirm'>
}

export function TrashTools({ note, actions }: TrashToolsProps) {
  const { t } = useI18n()
  return (
    <>
      <Button size="sm" variant="ghost" onClick={() => actions.restore(note)}>
        {t('恢复')}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        className="note-header__danger"
        onClick={() => actions.confirm({ kind: 'permanent_delete', entry: note })}
      >
        {t('永久删除')}
      </Button>
    </>
  )
}
