import { Dialog as DialogParts } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import './Dialog.css'

interface DialogProps {
  title: ReactNode
  /** Called by Escape and by a click beside the dialog. Without it only the dialog's own buttons end it. */
  onClose?: () => void
  /** Stand at the end of the dialog, the main one last. */
  actions?: ReactNode
  children?: ReactNode
}

/** Covers the window until it is answered. Whoever shows it takes it away. */
export function Dialog({ title, onClose, actions, children }: DialogProps) {
  const focusBefore = useRef<HTMLElement | null>(null)
  return (
    <DialogParts.Root open onOpenChange={() => onClose?.()}>
      <DialogParts.Portal>
        <DialogParts.Overlay className="dialog__scrim" />
        <DialogParts.Content
          className="dialog"
          aria-describedby={undefined}
          onOpenAutoFocus={() => {
            focusBefore.current = document.activeElement as HTMLElement | null
          }}
          onCloseAutoFocus={event => {
            event.preventDefault()
            focusBefore.current?.focus()
          }}
          onInteractOutside={event => {
            if ((event.target as Element).closest('.toasts')) event.preventDefault()
          }}
        >
          <DialogParts.Title className="dialog__title">{title}</DialogParts.Title>
          {children}
          {actions && <div className="dialog__actions">{actions}</div>}
        </DialogParts.Content>
      </DialogParts.Portal>
    </DialogParts.Root>
  )
}
