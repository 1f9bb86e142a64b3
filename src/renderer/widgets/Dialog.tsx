import { Dialog as DialogParts } from 'radix-ui'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { classNames } from './class-names'
import { FloatingLayer } from './floating-layer'
import { KEYBOARD_FOCUS_RING } from './keyboard-focus-ring'
import './Dialog.css'

interface DialogProps {
  title: ReactNode
  /** Controls beside the title. */
  tools?: ReactNode
  /** Called on Escape and on a click beside the dialog. Without it, only the dialog's buttons close it. */
  onClose?: () => void
  /** Buttons at the end of the dialog, the main one last. */
  actions?: ReactNode
  /** A wide dialog, for long texts and tables. Its text gets the focus, unless `initialFocus` is set. */
  isWide?: boolean
  /** The element that gets the focus first. By default the text of a wide dialog, else the first control. */
  initialFocus?: RefObject<HTMLElement | null>
  /** Set to false, the dialog fades out. Unmounting it closes it without the fade. */
  isOpen?: boolean
  /** The content of the dialog. It scrolls when the window is too small for it. */
  children?: ReactNode
}

/**
 * The element that had the focus before the latest dialog opened, and its ancestors. When a second dialog
 * replaces that one, closing it returns the focus there.
 */
let focusBeforeLatestDialog: HTMLElement[] = []

/** A modal dialog. `onClose` and the buttons have to close it, by unmounting it or with `isOpen={false}`. */
export function Dialog(props: DialogProps) {
  const { title, tools, onClose, actions, isWide, initialFocus, isOpen = true, children } = props
  const focusBefore = useRef<HTMLElement[]>([])
  const pageOfText = useRef<HTMLDivElement>(null)
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  return (
    <DialogParts.Root open={isOpen} onOpenChange={() => onClose?.()}>
      <DialogParts.Portal>
        <DialogParts.Overlay className="dialog__scrim" />
        {/* `Content` fills the window, so that every menu opened from the dialog is inside it. */}
        <DialogParts.Content
          className="dialog"
          // The layer around the card takes no clicks, so that they reach the toasts and the scrim.
          style={{ pointerEvents: 'none' }}
          aria-describedby={undefined}
          onOpenAutoFocus={event => {
            const focused = withAncestors(document.activeElement)
            focusBefore.current = [...focused, ...focusBeforeLatestDialog]
            if (document.activeElement !== document.body) focusBeforeLatestDialog = focused
            const first = initialFocus?.current ?? pageOfText.current
            if (!first) return
            event.preventDefault()
            first.focus()
          }}
          onCloseAutoFocus={event => {
            event.preventDefault()
            // If the focus was moved elsewhere while the dialog faded out, it stays there. Otherwise it
            // returns to the element that had it before, or, if that is gone, to the nearest ancestor that
            // takes it.
            if (document.activeElement === document.body) focusBefore.current.some(takesFocus)
          }}
          onPointerDownOutside={event => {
            // A click that closes an open menu doesn't close the dialog, nor does a click on a toast.
            const isToast = (event.target as Element).closest('.toasts')
            if (isToast || layer?.hasChildNodes()) event.preventDefault()
          }}
        >
          <div className={classNames('dialog__card', isWide && 'dialog__card--wide')}>
            <header className="dialog__header">
              <DialogParts.Title className="dialog__title">{title}</DialogParts.Title>
              {tools}
            </header>
            <FloatingLayer value={layer}>
              <div
                ref={isWide ? pageOfText : undefined}
                className="dialog__body"
                tabIndex={isWide ? 0 : undefined}
                {...KEYBOARD_FOCUS_RING}
              >
                {children}
              </div>
              {actions && <div className="dialog__actions">{actions}</div>}
            </FloatingLayer>
          </div>
          <div ref={setLayer} />
        </DialogParts.Content>
      </DialogParts.Portal>
    </DialogParts.Root>
  )
}

function withAncestors(element: Element | null): HTMLElement[] {
  return element instanceof HTMLElement ? [element, ...withAncestors(element.parentElement)] : []
}

function takesFocus(element: HTMLElement): boolean {
  element.focus()
  return element.contains(document.activeElement) && document.activeElement !== document.body
}
