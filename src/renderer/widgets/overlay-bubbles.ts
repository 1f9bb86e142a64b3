// In the window of the parallel search, outside sites cover the page. Tooltips and notices are drawn by a
// second window above the sites. That window needs to know their positions, so the page measures them here
// with the same styles.
import type { DealerTooltipRequest } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import './bubbles.css'

export type TooltipSide = 'top' | 'bottom' | 'left' | 'right'

interface Size {
  width: number
  height: number
}

const MARGIN = 8
const NOTICE_BOTTOM = 32

/**
 * Places a tooltip in the page's coordinates: on the requested side of its control, or on the opposite side
 * if the window ends there.
 */
export function placeTooltipBubble(
  anchor: Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>,
  { width, height }: Size,
  side: TooltipSide,
  offset: number,
  window: Size,
): Rectangle {
  const places = {
    top: anchor.top - height - offset,
    bottom: anchor.bottom + offset,
    left: anchor.left - width - offset,
    right: anchor.right + offset,
  }
  const room = { width: window.width - width - MARGIN, height: window.height - height - MARGIN }
  const clamp = (start: number, most: number) => Math.round(Math.max(MARGIN, Math.min(start, most)))

  let x = (anchor.left + anchor.right - width) / 2
  let y = (anchor.top + anchor.bottom - height) / 2
  if (side === 'top') y = places.top < MARGIN ? places.bottom : places.top
  if (side === 'bottom') y = places.bottom > room.height ? places.top : places.bottom
  if (side === 'left') x = places.left < MARGIN ? places.right : places.left
  if (side === 'right') x = places.right > room.width ? places.left : places.right
  return {
    x: clamp(x, room.width),
    y: clamp(y, room.height),
    width: Math.round(width),
    height: Math.round(height),
  }
}

/** Measures a tooltip and places it at its control. `null` if the control isn't displayed. */
export function measureTooltipBubble(
  control: Element,
  { content, shortcut }: Pick<DealerTooltipRequest, 'content' | 'shortcut'>,
  side: TooltipSide,
  offset: number,
): Rectangle | null {
  const anchor = control.getBoundingClientRect()
  if (anchor.width === 0 && anchor.height === 0) return null
  const keys = shortcut.map(key => element('nuv-tooltip__kbd', key))
  const size = measure(
    element(
      'nuv-tooltip',
      element('nuv-tooltip__label', content),
      ...(keys.length > 0 ? [element('nuv-tooltip__keys', ...keys)] : []),
    ),
  )
  return size && placeTooltipBubble(anchor, size, side, offset, windowSize())
}

export function measureNoticeBubble(text: string): Rectangle | null {
  const size = measure(element('global-notice', text))
  if (!size) return null
  const { width, height } = size
  const window = windowSize()
  return {
    x: Math.round((window.width - width) / 2),
    y: Math.round(window.height - height - NOTICE_BOTTOM),
    width: Math.round(width),
    height: Math.round(height),
  }
}

const windowSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight })

function element(className: string, ...content: (string | Node)[]): HTMLElement {
  const made = document.createElement('span')
  made.className = className
  made.append(...content)
  return made
}

function measure(bubble: HTMLElement): Size | null {
  bubble.style.cssText =
    'position: fixed; top: -9999px; left: -9999px; visibility: hidden; pointer-events: none'
  document.body.append(bubble)
  const { width, height } = bubble.getBoundingClientRect()
  bubble.remove()
  return width > 0 && height > 0 ? { width, height } : null
}
