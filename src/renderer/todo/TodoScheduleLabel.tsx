/*
 * Renders a computed due label as a span, translating only the word for tomorrow; without a due
 * time, nothing appears.
 */
import { useI18n } from '../base/i18n'
import type { TodoDueLabel } from './due-label'

/** Shows when a to-do is due. */
export function TodoScheduleLabel({ due }: { due: TodoDueLabel }) {
  const { t } = useI18n()
  if (due.kind === 'none') return null
  return (
    <span className="todo-schedule" data-kind={due.kind}>
      {due.kind === 'tomorrow' ? t('明天') : due.label}
    </span>
  )
}
