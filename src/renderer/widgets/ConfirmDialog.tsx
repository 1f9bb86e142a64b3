import { type ReactNode, useRef, useState } from 'react'
import { useI18n } from '../base/i18n'
import { Button } from './Button'
import { Dialog } from './Dialog'
import { useWindowEvent } from './useWindowEvent'
import './ConfirmDialog.css'

export interface Question {
  title: string
  /** What will be gone. */
  consequence?: ReactNode
  confirmLabel: string
  /** Nothing is lost by it. */
  isHarmless?: boolean
}

interface ConfirmDialogProps {
  /** Null closes it. */
  question: Question | null
  /** While what was confirmed is being done nothing can be pressed. */
  isSubmitting: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Asks before something is deleted or moved. */
export function ConfirmDialog({ question, isSubmitting, onConfirm, onCancel }: ConfirmDialogProps) {
  const { t } = useI18n()
  const isOpen = question !== null
  const [shown, setShown] = useState(question)
  // It keeps its words while it fades out.
  if (question && question !== shown) setShown(question)
  const confirmButton = useRef<HTMLButtonElement>(null)

  useWindowEvent(
    'keydown',
    event => {
      // A focused button is pressed by the key itself.
      if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return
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
