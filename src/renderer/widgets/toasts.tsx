/*
 * Renders the toasts of a stack into the document body and lets components below the provider
 * show, change and dismiss them. A change of the stack renders the list again, which then measures
 * its cards and passes their heights to the placement function. The resulting places reach the
 * style sheet as custom properties. Pointer and focus events on the list expand and collapse the
 * stack, which also pauses and restarts the automatic dismissal.
 */
import { Info, X } from 'lucide-react'
import {
  type CSSProperties,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '../base/i18n'
import { Button } from './Button'
import { classNames } from './class-names'
import { IconButton } from './IconButton'
import { isClosable, placeToasts, type Toast, ToastStack } from './toast-stack'
import './toasts.css'

export type ToastControls = Pick<ToastStack, 'show' | 'dismiss' | 'update'>

/**
 * Null marks a missing provider, which useToast turns into an error.
 */
const ToastContext = createContext<ToastControls | null>(null)

export function useToast(): ToastControls {
  const toasts = useContext(ToastContext)
  if (!toasts) throw new Error('useToast must be used within <ToastProvider>')
  return toasts
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [stack] = useState(() => new ToastStack())
  // The effect only returns its cleanup: unmounting the provider cancels the pending timers.
  useEffect(() => stack.stop, [stack])
  // The context value stays the same object, so a new toast renders the list again but not the
  // components that call useToast.
  return (
    <ToastContext value={stack}>
      {children}
      {createPortal(<ToastList stack={stack} />, document.body)}
    </ToastContext>
  )
}

/**
 * Height in pixels assumed for a toast until the layout effect has measured its card, which
 * happens before the browser paints.
 */
const UNMEASURED_HEIGHT = 76

function ToastList({ stack }: { stack: ToastStack }) {
  const { toasts, isExpanded } = useSyncExternalStore(stack.subscribe, stack.read)
  const list = useRef<HTMLOListElement>(null)
  const [heights, setHeights] = useState<Record<string, number>>({})
  // Must not depend on the heights: setHeights gets a new object on each run, so the effect would
  // repeat forever. The collapse below keeps the same toasts array and so doesn't run it again
  // either.
  useLayoutEffect(() => {
    const cards = [...list.current!.children] as HTMLElement[]
    // Building the record anew drops the heights of toasts that are gone.
    if (toasts.length > 0) setHeights(Object.fromEntries(cards.map(measuredHeight)))
    // When the toast with the pointer or the focus disappears, no event collapses the stack, so do that here.
    if (!list.current!.matches(':hover, :focus-within')) stack.collapse()
  }, [toasts, stack])

  // The stack keeps the newest toast last, but placeToasts takes the first height as the front
  // one. The copy leaves the stack's own array untouched.
  const newestFirst = toasts.toReversed()
  const { places, height } = placeToasts(
    newestFirst.map(({ id }) => heights[id] ?? UNMEASURED_HEIGHT),
    isExpanded,
  )

  // The list is rendered even when empty: screen readers announce only what is added to an existing list.
  return (
    <ol
      ref={list}
      className="toasts"
      aria-live="polite"
      data-expanded={isExpanded}
      style={
        {
          height,
          '--front-height': `${heights[newestFirst[0]?.id ?? ''] ?? UNMEASURED_HEIGHT}px`,
        } as CSSProperties
      }
      onPointerEnter={stack.expand}
      onPointerLeave={stack.collapse}
      onFocus={stack.expand}
      onBlur={stack.collapse}
    >
      {newestFirst.map((toast, depth) => (
        <ToastCard
          key={toast.id}
          toast={toast}
          style={
            {
              '--lift': `${-places[depth]!.lift}px`,
              '--scale': places[depth]!.scale,
              zIndex: toasts.length - depth,
            } as CSSProperties
          }
          isBehind={depth > 0 && !isExpanded}
          onClose={isExpanded ? () => stack.dismiss(toast.id) : stack.dismissAll}
        />
      ))}
    </ol>
  )
}

/**
 * Relies on the data-id that ToastCard sets. The scroll height ignores transforms, so a card that
 * is scaled down still reports its full height.
 */
function measuredHeight(card: HTMLElement): [string, number] {
  return [card.dataset.id!, card.scrollHeight]
}

interface ToastCardProps {
  toast: Toast
  style: CSSProperties
  /**
   * True for all but the newest toast of a collapsed stack; such a card has no close button.
   */
  isBehind: boolean
  /**
   * Closes this toast alone while the stack is expanded, otherwise all that can be closed.
   */
  onClose: () => void
}

function ToastCard({ toast, style, isBehind, onClose }: ToastCardProps) {
  const { t } = useI18n()
  // The default icon replaces only undefined, so null gets through and leaves the icon out.
  const { id, message, subtitle, icon = <Info />, iconVariant, action, progress, isLeaving } = toast
  return (
    <li
      className={classNames('toast', isBehind && 'toast--behind', isLeaving && 'toast--leaving')}
      data-id={id}
      style={style}
    >
      {icon && (
        <span className={classNames('toast__icon', iconVariant && `toast__icon--${iconVariant}`)} aria-hidden>
          {icon}
        </span>
      )}
      <div className="toast__content">
        <div className="toast__text">
          <strong>{message}</strong>
          {subtitle && <p>{subtitle}</p>}
        </div>
        {action && (
          <Button size="sm" variant="primary" onClick={action.onClick}>
            {action.label}
          </Button>
        )}
      </div>
      {isClosable(toast) && !isBehind && (
        <IconButton label={t('关闭')} onClick={onClose}>
          <X />
        </IconButton>
      )}
      {progress !== undefined && <ToastProgress percent={progress} />}
    </li>
  )
}

function ToastProgress({ percent }: { percent: number }) {
  // Without a known percentage, aria-valuenow is left out, which tells screen readers that the
  // progress is indeterminate.
  const isKnown = percent > 0
  return (
    <div
      className="toast__progress"
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={isKnown ? Math.round(percent) : undefined}
    >
      <span style={isKnown ? { width: `${percent}%` } : undefined} data-known={isKnown} />
    </div>
  )
}
