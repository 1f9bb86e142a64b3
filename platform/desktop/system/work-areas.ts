import type { Rectangle } from '../contract'

type Side = 'left' | 'top' | 'right' | 'bottom'

/**
 * Computes the area of each display that panels leave free. The desktop only reports one area for all
 * displays together. In it, a panel at the end of a small display also takes space from a larger one beside
 * it. So on each side, no panel counts as thicker than the thinnest one there.
 */
export function workAreas(displays: Rectangle[], common: Rectangle): Rectangle[] {
  const cuts = displays.map(({ x, y, width, height }) => ({
    left: common.x - x,
    top: common.y - y,
    right: x + width - (common.x + common.width),
    bottom: y + height - (common.y + common.height),
  }))
  const panel = (side: Side) => Math.min(...cuts.map(cut => cut[side]).filter(length => length > 0))
  return displays.map((display, index) => {
    const taken = (side: Side) => (cuts[index]![side] > 0 ? panel(side) : 0)
    const width = display.width - taken('left') - taken('right')
    const height = display.height - taken('top') - taken('bottom')
    // The desktop still reports the area of a removed display for a moment: then assume no panels.
    if (width <= 0 || height <= 0) return display
    return { x: display.x + taken('left'), y: display.y + taken('top'), width, height }
  })
}
