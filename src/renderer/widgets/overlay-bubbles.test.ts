/*
 * Checks where a tooltip of 100 by 30 pixels opens beside a control of 40 by 20. The stylesheet is
 * replaced by an empty module, as the placing works on numbers alone.
 */
import { expect, test, vi } from 'vitest'
import { placeTooltipBubble } from './overlay-bubbles'

vi.mock('./bubbles.css', () => ({}))

const window = { width: 800, height: 600 }
const bubble = { width: 100, height: 30 }
const controlAt = (left: number, top: number) => ({ left, top, right: left + 40, bottom: top + 20 })

// In the corner, centring gives x = (0 + 40 - 100) / 2 = -30, which the margin raises to 8.
test.each([
  ['above its control', 'top', controlAt(400, 300), [370, 262]],
  ['below, where the window ends above', 'top', controlAt(400, 10), [370, 38]],
  ['above, where the window ends below', 'bottom', controlAt(400, 570), [370, 532]],
  ['right of a control at the left edge', 'left', controlAt(20, 300), [68, 295]],
  ['left of a control at the right edge', 'right', controlAt(750, 300), [642, 295]],
  ['inside the window beside a corner', 'bottom', controlAt(0, 0), [8, 28]],
] as const)('a tooltip opens %s', (_place, side, control, [x, y]) =>
  expect(placeTooltipBubble(control, bubble, side, 8, window)).toEqual({ x, y, ...bubble }),
)
