import { Star, X } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react'
import {
  countCharacters,
  EARLIEST_REMINDER,
  LATEST_REMINDER,
  MAX_TODO_NOTES_CHARACTERS,
  MAX_TODO_TITLE_CHARACTERS,
} from '#shared/todo/limits'
import { parseTodoNotes } from '#shared/todo/notes'
import type { HelpDoCommand, LocalTodo } from '#shared/todo/records'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { Button } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { useToast } from '../widgets/toasts'
import { useBorrowedFocus } from '../widgets/useBorrowedFocus'
import {
  checkTodoEditConflicts,
  createTodoDetailState,
  effectiveDraftValues,
  todoDetailReducer,
  toLocalDateTimeInput,
} from './detail-editor'
import { TodoNotesField } from './TodoNotesField'
import { TodoSubtasksField } from './TodoSubtasksField'
import { HELP_DO_REASON_MESSAGES, seenCopyOf } from './useTodoActions'
import '../widgets/form.css'
import './TodoDetailPane.css'

interface TodoDetailPaneProps {
  /** The to-do whose details are shown, in the latest copy that the page has. */
  todo: LocalTodo
  /** Closes the pane, unless it was closed or reopened while a command was running: returns false then. */
  close: () => boolean
  /** Runs a command, such as the deletion of the to-do. Resolves to true when it succeeded. */
  run: (command: HelpDoCommand) => Promise<boolean>
}

/** The pane in which the user edits or deletes one to-do. */
export function TodoDetailPane({ todo, close, run }: TodoDetailPaneProps) {
  const { t } = useI18n()
  const toast = useToast()
  const isDictating = useSnapshot(({ activeSession }) => activeSession !== null)
  const [state, store] = useReducerStore(() => createTodoDetailState(todo), todoDetailReducer)
  useEffect(() => void store.send({ type: 'received', todo }), [store, todo])
  const titleField = useRef<HTMLInputElement>(null)
  useBorrowedFocus(titleField)

  const { phase, draft } = state
  // Focuses the title after the fields were disabled: without the focus, the pane gets no key events.
  useEffect(() => {
    if (phase === 'editing' && document.activeElement === document.body) titleField.current!.focus()
  }, [phase])
  const { title, notes, reminder, isImportant } = effectiveDraftValues(draft)
  // Text that is still in the field for the next subtask is saved as a subtask, too.
  const { draft: wholeDraft } = todoDetailReducer(state, { type: 'add_subtask' })
  const check = checkTodoEditConflicts(wholeDraft, todo)
  const canBeSaved =
    phase === 'editing' &&
    check.phase !== 'invalid_reminder' &&
    title.trim() !== '' &&
    countCharacters(title.trim()) <= MAX_TODO_TITLE_CHARACTERS &&
    countCharacters(effectiveDraftValues(wholeDraft).notes) <= MAX_TODO_NOTES_CHARACTERS
  const isAskingToDelete = phase === 'confirm_delete' || phase === 'deleting'

  const finish = (isDone: boolean) => {
    if (!isDone || !close()) store.send({ type: 'failed' })
  }
  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (!canBeSaved) return
    if (check.phase !== 'ready') return void toast.show(t(HELP_DO_REASON_MESSAGES.conflict))
    store.send({ type: 'add_subtask' })
    if (!store.send({ type: 'save' })) return
    const { changes } = check
    const hasChanges = Object.keys(changes).length > 0
    finish(!hasChanges || (await run({ kind: 'update', ...seenCopyOf(todo), changes })))
  }
  const remove = async ({ detail: clickCount }: MouseEvent) => {
    // The second click of a double click must not confirm: the user hasn't seen the question yet.
    if (clickCount > 1 || !store.send({ type: 'delete' })) return
    if (store.read().phase === 'deleting') finish(await run({ kind: 'delete', ...seenCopyOf(todo) }))
  }
  const closeByKey = (event: KeyboardEvent) => {
    // During a dictation Escape cancels the dictation. The pane stays open, with what the user has typed.
    if (event.key === 'Escape' && !event.nativeEvent.isComposing && !isDictating) close()
  }

  return (
    <aside className="todo-detail" aria-label={t('待办详情')} onKeyDown={closeByKey}>
      <header className="todo-detail__header">
        <h2>{t('待办详情')}</h2>
        <IconButton label={t('关闭')} onClick={close}>
          <X />
        </IconButton>
      </header>
      <form className="todo-detail__form" onSubmit={save}>
        <fieldset className="todo-detail__fields" disabled={phase !== 'editing'}>
          <label>
            {t('待办名称')}
            <input
              ref={titleField}
              className="setting-input setting-input--full"
              required
              value={title}
              onChange={event => store.send({ type: 'edit', field: 'title', value: event.target.value })}
            />
          </label>
          <label>
            {t('提醒时间')}
            <input
              type="datetime-local"
              className="setting-input setting-input--full"
              min={toLocalDateTimeInput(EARLIEST_REMINDER)}
              max={toLocalDateTimeInput(LATEST_REMINDER)}
              value={reminder}
              onChange={event => store.send({ type: 'edit', field: 'reminder', value: event.target.value })}
            />
          </label>
          <Button
            className="todo-detail__important"
            aria-pressed={isImportant}
            onClick={() => store.send({ type: 'edit', field: 'isImportant', value: !isImportant })}
          >
            <Star aria-hidden />
            {t(isImportant ? '已标为重要' : '标为重要')}
          </Button>
          <TodoSubtasksField
            subtasks={parseTodoNotes(notes).subtasks}
            input={state.phase === 'editing' ? state.subtaskInput : ''}
            store={store}
          />
          <TodoNotesField
            notes={notes}
            onEdit={value => store.send({ type: 'edit', field: 'notes', value })}
          />
        </fieldset>
        <div className="todo-detail__actions">
          {check.phase === 'conflict' && (
            <Button onClick={() => store.send({ type: 'reload', todo })}>{t('载入最新内容')}</Button>
          )}
          <Button type="submit" variant="primary" disabled={!canBeSaved}>
            {t('保存更改')}
          </Button>
          {phase === 'confirm_delete' && (
            <Button onClick={() => store.send({ type: 'cancel_delete' })}>{t('取消')}</Button>
          )}
          <Button
            variant={isAskingToDelete ? 'danger' : 'ghost'}
            disabled={phase === 'saving' || phase === 'deleting'}
            // A held key must not also confirm the deletion: ignore its repeated events.
            onKeyDown={event => event.repeat && event.preventDefault()}
            onClick={remove}
          >
            {t(isAskingToDelete ? '确认删除' : '删除待办')}
          </Button>
        </div>
      </form>
    </aside>
  )
}
