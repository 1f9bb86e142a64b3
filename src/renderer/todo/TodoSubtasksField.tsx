/*
 * Lists the subtasks of a to-do, each with a check button and a remove button, above a field for
 * the next one. The component keeps no state: subtasks and text arrive as props, and changes go to
 * the store as actions.
 */
import { Plus, X } from 'lucide-react'
import { type KeyboardEvent, useId } from 'react'
import type { TodoSubtask } from '#shared/todo/notes'
import { useI18n } from '../base/i18n'
import { IconButton } from '../widgets/IconButton'
import type { TodoDetailStore } from './detail-editor'
import { TodoCheckButton } from './TodoCheckButton'

interface TodoSubtasksFieldProps {
  /**
   * `lineIndex` counts lines of the notes, not subtasks, so it skips numbers where plain text
   * stands between two subtasks.
   */
  subtasks: TodoSubtask[]
  /** Text in the field for the next subtask. */
  input: string
  store: TodoDetailStore
}

export function TodoSubtasksField({ subtasks, input, store }: TodoSubtasksFieldProps) {
  const { t } = useI18n()
  const label = useId()
  // The action carries no text: the reducer takes it from its own `subtaskInput`, and ignores the
  // action when that is blank. So Enter in an empty field does nothing.
  const add = () => void store.send({ type: 'add_subtask' })
  const addByKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the composed text, so it must not add a
    // half-written subtask.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // Enter adds the subtask here. It must not submit the form, which would save the to-do.
    event.preventDefault()
    add()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a legend takes no part in the layout of its fieldset
    <div role="group" aria-labelledby={label}>
      <span id={label}>{t('子任务')}</span>
      <ul className="todo-subtasks">
        {subtasks.map(({ lineIndex, title, done }) => (
          <li key={lineIndex} data-done={done}>
            <TodoCheckButton
              title={title}
              isDone={done}
              onToggle={() => store.send({ type: 'toggle_subtask', lineIndex })}
            />
            <span>{title}</span>
            <IconButton
              label={t('删除子任务 {{title}}', { title })}
              onClick={() => store.send({ type: 'remove_subtask', lineIndex })}
            >
              <X />
            </IconButton>
          </li>
        ))}
      </ul>
      <div className="todo-detail__next-subtask">
        <input
          className="setting-input setting-input--full"
          value={input}
          placeholder={t('添加子任务')}
          aria-label={t('添加子任务')}
          onChange={event => store.send({ type: 'subtask_input', value: event.target.value })}
          onKeyDown={addByKey}
        />
        <IconButton label={t('添加')} disabled={!input.trim()} onClick={add}>
          <Plus />
        </IconButton>
      </div>
    </div>
  )
}
