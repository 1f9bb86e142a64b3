import { Check } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { PlainButton } from '../widgets/Button'
import './TodoCheckButton.css'

interface TodoCheckButtonProps {
  title: string
  isDone: boolean
  /** Whether a change is being saved. The button is then shown as disabled, but keeps the focus. */
  isBusy?: boolean
  onToggle: () => void
}

/** Completes a to-do or a subtask, or reopens it. */
export function TodoCheckButton({ title, isDone, isBusy, onToggle }: TodoCheckButtonProps) {
  const { t } = useI18n()
  return (
    <PlainButton
      className="todo-check"
      aria-label={t(isDone ? '重新打开 {{title}}' : '完成 {{title}}', { title })}
      aria-pressed={isDone}
      aria-disabled={isBusy}
      onClick={onToggle}
    >
      <Check aria-hidden />
    </PlainButton>
  )
}
