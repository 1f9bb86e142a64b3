import { Tooltip as TooltipParts } from 'radix-ui'
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import { classNames } from './class-names'
import { OverlayTooltip, type OverlayTooltipProps } from './OverlayTooltip'
import type { TooltipSide } from './overlay-bubbles'
import { TooltipText } from './TooltipText'
import './Tooltip.css'

export interface TooltipProps {
  content: string
  /** The control's shortcut: the names of its keys, or one text that joins them with "+". */
  shortcut?: string | string[]
  side?: TooltipSide
  sideOffset?: number
  /** The control that the tooltip explains. */
  children: ReactElement
}

const FOCUS_PAUSE_MS = 300
let focusedAt = Number.NEGATIVE_INFINITY

/** When the window gets the focus, so does the control that had it last. That must not open its tooltip. */
const windowJustGotFocus = () => performance.now() - focusedAt < FOCUS_PAUSE_MS

export function TooltipProvider({ children }: { children: ReactNode }) {
  useEffect(() => {
    const noteFocus = () => {
      focusedAt = performance.now()
    }
    window.addEventListener('focus', noteFocus)
    return () => window.removeEventListener('focus', noteFocus)
  }, [])
  return (
    <TooltipParts.Provider delayDuration={500} skipDelayDuration={200}>
      {children}
    </TooltipParts.Provider>
  )
}

const isCoveredByPanes = location.hash.includes('dealer-workspace')

export function Tooltip({ shortcut = [], side = 'bottom', sideOffset = 8, ...rest }: TooltipProps) {
  const keys = typeof shortcut === 'string' ? keysOf(shortcut) : shortcut
  const Kind = isCoveredByPanes ? OverlayTooltip : PopoverTooltip
  return <Kind shortcut={keys} side={side} sideOffset={sideOffset} {...rest} />
}

const keysOf = (shortcut: string) =>
  shortcut
    .split('+')
    .map(key => key.trim())
    .filter(Boolean)

function PopoverTooltip({ children, ...bubble }: OverlayTooltipProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <TooltipParts.Root open={isOpen} onOpenChange={open => setOpen(open && !windowJustGotFocus())}>
      <TooltipParts.Trigger asChild>{children}</TooltipParts.Trigger>
      <TooltipBubble {...bubble} />
    </TooltipParts.Root>
  )
}

/**
 * A tooltip that is open as long as it is mounted. A chart with many parts renders a single one, at the part
 * that has the pointer or the focus: a tooltip for each part would take longer to render than the rest of the
 * screen.
 */
export function OpenTooltip({ content, children }: Pick<TooltipProps, 'content' | 'children'>) {
  return (
    <TooltipParts.Root open>
      <TooltipParts.Trigger asChild>{children}</TooltipParts.Trigger>
      <TooltipBubble content={content} shortcut={[]} side="top" sideOffset={6} className="tooltip--line" />
    </TooltipParts.Root>
  )
}

interface TooltipBubbleProps extends Omit<OverlayTooltipProps, 'children'> {
  className?: string
}

function TooltipBubble({ content, shortcut, side, sideOffset, className }: TooltipBubbleProps) {
  return (
    <TooltipParts.Portal>
      <TooltipParts.Content
        className={classNames('nuv-tooltip tooltip', className)}
        side={side}
        sideOffset={sideOffset}
        collisionPadding={8}
      >
        <TooltipText content={content} shortcut={shortcut} />
      </TooltipParts.Content>
    </TooltipParts.Portal>
  )
}
