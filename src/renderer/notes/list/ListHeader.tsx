/*
 * Shows the title, the number of notes and the commands that suit the current view. The trash
 * offers only emptying, the notes view importing and creating.
 */
import { Plus } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { type NotesPageState, notesViewOf } from '../page-state'
import type { NotesActions } from '../useNotesActions'

interface ListHeaderProps {
  state: NotesPageState
  count: number
  /**
   * Separate from `count`, which follows the search: if nothing in a trash of five notes matches,
   * the count is 0 but the trash can still be emptied.
   */
  isTrashEmpty: boolean
  actions: Pick<NotesActions, 'create' | 'importMarkdown' | 'confirm'>
}

export function ListHeader({ state, count, isTrashEmpty, actions }: ListHeaderProps) {
  const { t } = useI18n()
  const isTrash = notesViewOf(state) === 'trash'
  // Locks only the import button; a new note can still be created meanwhile.
  const isImporting = state.transfer.phase === 'importing'
  return (
    <header className="list-screen__header">
      <h1>{t(isTrash ? '回收站' : '笔记')}</h1>
      <p role="status">{t('{{count}} 篇笔记', { count })}</p>
      {isTrash ? (
        !isTrashEmpty && (
          <Button onClick={() => actions.confirm({ kind: 'empty_trash' })}>{t('清空回收站')}</Button>
        )
      ) : (
        <>
          <Button variant="ghost" disabled={isImporting} onClick={actions.importMarkdown}>
            {t(isImporting ? '导入中…' : '导入')}
          </Button>
          <Button variant="primary" onClick={actions.create}>
            <Plus aria-hidden />
            {t('新建笔记')}
          </Button>
        </>
      )}
    </header>
  )
}
