import { Slot } from 'radix-ui'
import { type FocusEvent, type ReactElement, useEffect, useState } from 'react'
import type { DealerTooltipRequest } from '#shared/dealer/overlay'
import { getDesktopApi } from '../base/bridge/desktop-api'
import { measureTooltipBubble, type TooltipSide } from './overlay-bubbles'

const SHOW_DELAY_MS = 500
const HIDE_DELAY_MS = 100

let isSuppressed = false

/** Turns the tooltips off during a drag: otherwise every control that the pointer passes would show one. */
export function setOverlayTooltipsSuppressed(suppress: boolean): void {
  isSuppressed = suppress
  if (suppress) getDesktopApi()?.overlayHideTooltip()
}

export interface OverlayTooltipProps extends Pick<DealerTooltipRequest, 'content' | 'shortcut'> {
  side: TooltipSide
  sideOffset: number
  children: ReactElement
}

/** A tooltip in the parallel search: drawn by a window above the outside sites, which cover the page. */
export function OverlayTooltip({ content, shortcut, side, sideOffset, children }: OverlayTooltipProps) {
  const [tooltip] = useState(() => new DelayedTooltip())
  useEffect(() => () => tooltip.hide(), [tooltip])

  const show = (control: Element) =>
    tooltip.showSoon(() => {
      const bubbleRect = measureTooltipBubble(control, { content, shortcut }, side, sideOffset)
      return bubbleRect && { bubbleRect, content, shortcut }
    })
  return (
    <Slot.Root
      onPointerEnter={event => show(event.currentTarget)}
      onPointerLeave={() => tooltip.hideSoon()}
      // Hides the tooltip at once: a click may move or remove the control without a "pointerleave" event.
      onPointerDown={() => tooltip.hide()}
      onFocus={({ currentTarget }: FocusEvent) => {
        if (currentTarget.matches(':focus-visible')) show(currentTarget)
      }}
      onBlur={() => tooltip.hideSoon()}
    >
      {children}
    </Slot.Root>
  )
}

class DelayedTooltip {
  #timer: ReturnType<typeof setTimeout> | undefined
  #isShown = false

  showSoon(measure: () => DealerTooltipRequest | null): void {
    if (isSuppressed) return
    this.#after(SHOW_DELAY_MS, () => {
      const request = isSuppressed ? null : measure()
      if (!request) return
      this.#isShown = true
      getDesktopApi()?.overlayShowTooltip(request)
    })
  }

  hideSoon(): void {
    this.#after(HIDE_DELAY_MS, () => this.hide())
  }

  hide(): void {
    clearTimeout(this.#timer)
    if (!this.#isShown) return
    this.#isShown = false
    getDesktopApi()?.overlayHideTooltip()
  }

  #after(ms: number, run: () => void): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(run, ms)
  }
}
