import { Dialog as DialogParts } from 'radix-ui'
import { type ReactNode, useRef, useState } from 'react'
import { classNames } from './class-names'
import { FloatingLayer } from './floating-layer'
import './Dialog.css'

interface DialogProps {
  title: ReactNode
  /** Called by Escape and by a click beside the dialog. Without it only the dialog's own buttons end it. */
  onClose?: () => void
  /** Stand at the end of the dialog, the main one last. */
  actions?: ReactNode
  /** For pages of text, like release notes. */
  isWide?: boolean
  /** Scrolls when the window is too small for it. */
  children?: ReactNode
}

/** Covers the window until it is answered. Whoever shows it takes it away. */
export function Dialog({ title, onClose, actions, isWide, children }: DialogProps) {
  const focusBefore = useRef<HTMLElement | null>(null)
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  return (
    <DialogParts.Root open onOpenChange={() => onClose?.()}>
      <DialogParts.Portal>
        <DialogParts.Overlay className="dialog__scrim" />
        {/* It fills the window, so that menus of the dialog belong to it wherever they open. */}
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
          onPointerDown={({ target, currentTarget, button }) => {
            // An open menu closes alone.
            if (target === currentTarget && button === 0 && !layer?.hasChildNodes()) onClose?.()
          }}
          onInteractOutside={event => {
            if ((event.target as Element).closest('.toasts')) event.preventDefault()
          }}
        >
          <div className={classNames('dialog__card', isWide && 'dialog__card--wide')}>
            <DialogParts.Title className="dialog__title">{title}</DialogParts.Title>
            <FloatingLayer value={layer}>
              <div className="dialog__body">{children}</div>
              {actions && <div className="dialog__actions">{actions}</div>}
            </FloatingLayer>
          </div>
          <div ref={setLayer} />
        </DialogParts.Content>
      </DialogParts.Portal>
    </DialogParts.Root>
  )
}
