import type { Rectangle } from '../contract'

type Side = 'left' | 'top' | 'right' | 'bottom'

/**
 * What panels leave of each display. The desktop tells one area for all of them together, which a panel at the end of a small
 * display makes too small for a large one beside it: no panel there is taken for thicker than the thinnest.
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
    // For a moment the desktop tells of displays that are gone.
    if (width <= 0 || height <= 0) return display
    return { x: display.x + taken('left'), y: display.y + taken('top'), width, height }
  })
}
