import { type ReactNode, useRef, useState } from 'react'
import { useI18n } from '../base/i18n'
import { Button } from './Button'
import { Dialog } from './Dialog'
import { useWindowEvent } from './useWindowEvent'
import './ConfirmDialog.css'

export interface Question {
  title: string
  /** Explains what happens when the user confirms, such as what is deleted. */
  consequence?: ReactNode
  confirmLabel: string
  /** True when nothing gets lost: then the confirm button isn't red. */
  isHarmless?: boolean
}

interface ConfirmDialogProps {
  /** What the user is asked to confirm. `null` closes the dialog. */
  question: Question | null
  /** True while the confirmed action is running: the dialog can't be closed, and its buttons are disabled. */
  isSubmitting: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Asks the user to confirm an action, such as deleting notes or signing out. */
export function ConfirmDialog({ question, isSubmitting, onConfirm, onCancel }: ConfirmDialogProps) {
  const { t } = useI18n()
  const isOpen = question !== null
  const [shown, setShown] = useState(question)
  // The dialog keeps its text while it fades out.
  if (question && question !== shown) setShown(question)
  const confirmButton = useRef<HTMLButtonElement>(null)

  useWindowEvent(
    'keydown',
    event => {
      if (event.key !== 'Enter') return
      // The Enter key that opened the dialog may still be held down: ignore its repeated events.
      if (event.repeat) return event.preventDefault()
      // Enter confirms, unless a button has the focus: Enter clicks that by itself.
      if (event.target instanceof HTMLButtonElement) return
      event.preventDefault()
      onConfirm()
    },
    isOpen && !isSubmitting,
  )
  if (!shown) return null

  return (
    <Dialog
      isOpen={isOpen}
      title={shown.title}
      onClose={isSubmitting ? undefined : onCancel}
      initialFocus={confirmButton}
      actions={
        <>
          <Button disabled={isSubmitting} aria-keyshortcuts="Escape" onClick={onCancel}>
            {t('取消')}
            <kbd className="key-hint" aria-hidden>
              Esc
            </kbd>
          </Button>
          <Button
            ref={confirmButton}
            variant={shown.isHarmless ? 'primary' : 'danger'}
            disabled={isSubmitting}
            aria-keyshortcuts="Enter"
            onClick={onConfirm}
          >
            {isSubmitting ? t('处理中…') : shown.confirmLabel}
            <kbd className="key-hint" aria-hidden>
              Enter
            </kbd>
          </Button>
        </>
      }
    >
      {shown.consequence && <p>{shown.consequence}</p>}
    </Dialog>
  )
}
