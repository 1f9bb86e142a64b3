import { Tooltip as TooltipParts } from 'radix-ui'
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import { classNames } from './class-names'
import { OverlayTooltip, type OverlayTooltipProps } from './OverlayTooltip'
import type { TooltipSide } from './overlay-bubbles'
import { TooltipText } from './TooltipText'
import './Tooltip.css'

export interface TooltipProps {
  content: string
  /** The names of keys, or one text that joins them with "+". */
  shortcut?: string | string[]
  side?: TooltipSide
  sideOffset?: number
  /** One control. */
  children: ReactElement
}

const FOCUS_PAUSE_MS = 300
let focusedAt = Number.NEGATIVE_INFINITY

/** The control that had the focus gets it back with the window: that is no question about what it does. */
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
 * Is shown as long as it is there. A drawing of many small parts has one, at the part that is pointed at: hundreds that
 * wait for the pointer would take longer to make than all the rest of a screen.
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
