/*
 * Renders one to-do as a row: check button, title, due label, importance mark and, for an open
 * one, its foldable subtasks. Subtasks have no records of their own; they are parsed from the
 * notes on each render, and ticking one rewrites its line and saves the notes like any other
 * change. Changes go through actions.update, while opening details and folding go to the page's
 * store.
 */
import { ChevronDown } from 'lucide-react'
import { memo } from 'react'
import { parseTodoNotes, type TodoSubtask, toggleSubtaskLine } from '#shared/todo/notes'
import type { LocalTodo } from '#shared/todo/records'
import { useI18n } from '../base/i18n'
import { PlainButton } from '../widgets/Button'
import { type TodoDueLabel, todoDueLabel } from './due-label'
import type { Disclosure, HelpDoPageStore } from './page-state'
import { TodoCheckButton } from './TodoCheckButton'
import type { TodoActions } from './useTodoActions'
import './TodoRow.css'

interface TodoRowProps {
  todo: LocalTodo
  /**
   * Changes every minute, which renders the memoized row again and keeps its due label current.
   */
  now: number
  isSelected: boolean
  /** Whether a change of the to-do is being saved. */
  isMutating: boolean
  /**
   * The list resolves this with "expanded" as the default. The toggle below sends the same
   * default, and the two must agree, or the first click could seem to do nothing.
   */
  disclosure: Disclosure
  store: HelpDoPageStore
  actions: Pick<TodoActions, 'update'>
}

/** One to-do, with its subtasks while it is open. */
export const TodoRow = memo(function TodoRow(props: TodoRowProps) {
  const { todo, now, isSelected, isMutating, disclosure, store, actions } = props
  const { id, title, notes, state, completed } = todo
  const { t, dateLocale } = useI18n()
  const { badge, subtasks } = parseTodoNotes(notes)
  // A completed to-do hides its subtasks and their counter, though the lines stay in its notes.
  const hasOpenSubtasks = state === 'open' && subtasks.length > 0
  const toggleSubtask = ({ lineIndex }: TodoSubtask) => {
    // Works on the line's index in these same notes: "- [ ] Find his number" becomes "- [x] Find
    // his number". The index is valid only for the text it was parsed from.
    const changed = toggleSubtaskLine(notes, lineIndex)
    // Sends the full notes, not only the line. On null there is nothing to save.
    if (changed !== null) actions.update(todo, { notes: changed })
  }
  return (
    <li className="todo-row" data-state={state} data-selected={isSelected}>
      <div className="todo-row__main">
        <TodoCheckButton
          title={title}
          isDone={completed}
          isBusy={isMutating}
          onToggle={() => actions.update(todo, { completed: !completed })}
        />
        <PlainButton
          className="todo-row__open"
          aria-current={isSelected}
          onClick={() => store.send({ type: 'open_detail', id })}
        >
          <span className="todo-row__title">{title}</span>
          {badge.kind === 'ai_generated' && <span className="todo-badge">{t('AI 生成')}</span>}
        </PlainButton>
        <TodoScheduleLabel due={todoDueLabel(todo.remind_at, state, now, dateLocale)} />
        {todo.is_important && !completed && (
          <span className="todo-row__important" role="img" aria-label={t('重要')} title={t('重要')} />
        )}
        {hasOpenSubtasks && (
          <PlainButton
            className="todo-row__disclosure"
            aria-label={t(disclosure === 'expanded' ? '收起子任务' : '展开子任务')}
            aria-expanded={disclosure === 'expanded'}
            onClick={() => store.send({ type: 'toggle_disclosure', id, defaultState: 'expanded' })}
          >
            {t('{{done}}/{{total}} 完成', {
              done: subtasks.filter(({ done }) => done).length,
              total: subtasks.length,
            })}
            <ChevronDown aria-hidden />
          </PlainButton>
        )}
      </div>
      {hasOpenSubtasks && disclosure === 'expanded' && (
        <ul className="todo-subtasks" aria-label={t('子任务')}>
          {subtasks.map(subtask => (
            <li key={subtask.lineIndex} data-done={subtask.done}>
              <TodoCheckButton
                title={subtask.title}
                isDone={subtask.done}
                isBusy={isMutating}
                onToggle={() => toggleSubtask(subtask)}
              />
              <span>{subtask.title}</span>
              {subtask.badge.kind === 'ai_suggested' && <span className="todo-badge">{t('AI 建议')}</span>}
            </li>
          ))}
        </ul>
      )}
    </li>
  )
})

/** Shows when a to-do is due. */
function TodoScheduleLabel({ due }: { due: TodoDueLabel }) {
  const { t } = useI18n()
  // Without a due date the row gets no element at all, not an empty label.
  if (due.kind === 'none') return null
  return (
    <span className="todo-schedule" data-kind={due.kind}>
      {due.kind === 'tomorrow' ? t('明天') : due.label}
    </span>
  )
}
