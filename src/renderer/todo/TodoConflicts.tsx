/*
 * Shows each conflict as a card with the local and the cloud version side by side, and passes the
 * user's choice to onResolve together with the whole conflict. It keeps no state: a card goes away
 * when the page passes a list without that conflict.
 */
import type { HelpDoConflict, HelpDoTodo } from '#shared/todo/records'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import type { TodoActions } from './useTodoActions'
import './TodoConflicts.css'

interface TodoConflictsProps {
  conflicts: HelpDoConflict[]
  onResolve: TodoActions['resolve']
}

/** Lists to-dos changed or deleted both here and on another device. The user chooses the version to keep. */
export function TodoConflicts({ conflicts, onResolve }: TodoConflictsProps) {
  const { t } = useI18n()
  return (
    <ul className="todo-conflicts">
      {conflicts.map(conflict => {
        // The intent tells whether this device wanted to delete the to-do or edit it, and picks
        // the explanation.
        const { local, remote, intent } = conflict
        return (
          <li key={local.id} className="todo-conflict">
            <h2>{local.title}</h2>
            <p>
              {t(intent === 'delete' ? '本机请求删除，其他设备已修改。' : '本机和其他设备都修改了这项待办。')}
            </p>
            <TodoVersion label={t('本机版本')} todo={local} />
            <TodoVersion label={t('云端版本')} todo={remote.kind === 'record' ? remote.todo : null} />
            <div className="todo-conflict__choices">
              <Button size="sm" onClick={() => onResolve(conflict, 'local')}>
                {t('保留本机更改')}
              </Button>
              <Button size="sm" onClick={() => onResolve(conflict, 'remote')}>
                {t('使用云端版本')}
              </Button>
            </div>
          </li>
        )
      })}
    </ul>
  )
}

function TodoVersion({ label, todo }: { label: string; todo: HelpDoTodo | null }) {
  const { t, dateLocale } = useI18n()
  // Null and a to-do in the state "deleted" both read as deleted. Otherwise unset parts are false,
  // null or empty and are filtered out before joining, which gives "Cloud · Write to Eve tomorrow
  // · [AI generated]" for a to-do without a reminder.
  const contents =
    todo && todo.state !== 'deleted'
      ? [
          todo.title,
          todo.notes,
          todo.is_important && t('重要'),
          todo.completed && t('已完成'),
          todo.remind_at &&
            new Date(todo.remind_at).toLocaleString(dateLocale, {
              dateStyle: 'medium',
              timeStyle: 'short',
              hourCycle: 'h23',
            }),
        ]
      : [t('已删除')]
  return <p className="todo-conflict__version">{[label, ...contents].filter(Boolean).join(' · ')}</p>
}
