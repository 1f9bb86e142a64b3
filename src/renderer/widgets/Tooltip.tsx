import { Tooltip as TooltipParts } from 'radix-ui'
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import { OverlayTooltip, type OverlayTooltipProps } from './OverlayTooltip'
import type { TooltipSide } from './overlay-bubbles'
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

function PopoverTooltip({ content, shortcut, side, sideOffset, children }: OverlayTooltipProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <TooltipParts.Root open={isOpen} onOpenChange={open => setOpen(open && !windowJustGotFocus())}>
      <TooltipParts.Trigger asChild>{children}</TooltipParts.Trigger>
      <TooltipParts.Portal>
        <TooltipParts.Content
          className="nuv-tooltip tooltip"
          side={side}
          sideOffset={sideOffset}
          collisionPadding={8}
        >
          <span className="nuv-tooltip__label">{content}</span>
          {shortcut.length > 0 && (
            <span className="nuv-tooltip__keys">
              {shortcut.map(key => (
                <kbd key={key} className="nuv-tooltip__kbd">
                  {key}
                </kbd>
              ))}
            </span>
          )}
        </TooltipParts.Content>
      </TooltipParts.Portal>
    </TooltipParts.Root>
  )
}
