import { Dialog as DialogParts } from 'radix-ui'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { classNames } from './class-names'
import { FloatingLayer } from './floating-layer'
import { KEYBOARD_FRAME } from './keyboard-frame'
import './Dialog.css'

interface DialogProps {
  title: ReactNode
  /** Stand beside the title. */
  tools?: ReactNode
  /** Called by Escape and by a click beside the dialog. Without it only the dialog's own buttons end it. */
  onClose?: () => void
  /** Stand at the end of the dialog, the main one last. */
  actions?: ReactNode
  /** For pages of text, like release notes. The text takes the focus, or no key could scroll it. */
  isWide?: boolean
  /** Without it a page of text takes the focus, or else the first control. */
  initialFocus?: RefObject<HTMLElement | null>
  /** Whoever keeps the dialog and closes it by this sees it fade out. */
  isOpen?: boolean
  /** Scrolls when the window is too small for it. */
  children?: ReactNode
}

/** What had the focus before the latest dialog. One that takes its place gives the focus back there. */
let lastLenders: HTMLElement[] = []

/** Covers the window until it is answered. Whoever shows it takes it away. */
export function Dialog(props: DialogProps) {
  const { title, tools, onClose, actions, isWide, initialFocus, isOpen = true, children } = props
  const focusBefore = useRef<HTMLElement[]>([])
  const pageOfText = useRef<HTMLDivElement>(null)
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  return (
    <DialogParts.Root open={isOpen} onOpenChange={() => onClose?.()}>
      <DialogParts.Portal>
        <DialogParts.Overlay className="dialog__scrim" />
        {/* It fills the window, so that menus of the dialog belong to it wherever they open. */}
        <DialogParts.Content
          className="dialog"
          // Beside the card it lets through what is meant for the toasts and the scrim.
          style={{ pointerEvents: 'none' }}
          aria-describedby={undefined}
          onOpenAutoFocus={event => {
            const lenders = withAncestors(document.activeElement)
            focusBefore.current = [...lenders, ...lastLenders]
            if (document.activeElement !== document.body) lastLenders = lenders
            const first = initialFocus?.current ?? pageOfText.current
            if (!first) return
            event.preventDefault()
            first.focus()
          }}
          onCloseAutoFocus={event => {
            event.preventDefault()
            // Whoever took the focus while the dialog faded keeps it. What had it before may be gone by the answer: then
            // the nearest thing around it takes it.
            if (document.activeElement === document.body) focusBefore.current.some(takesFocus)
          }}
          onPointerDownOutside={event => {
            // An open menu closes alone, and the toasts are beside the dialog for those who need them.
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
                {...KEYBOARD_FRAME}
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
