import { expect, test } from 'vitest'
import { workAreas } from './work-areas'

const laptop = { x: 0, y: 0, width: 1366, height: 768 }
const monitor = { x: 1366, y: 0, width: 1920, height: 1080 }

test.each([
  ['a panel below', [monitor], { ...monitor, height: 1040 }, [{ ...monitor, height: 1040 }]],
  [
    'a panel below the smaller one of two displays',
    [laptop, monitor],
    { x: 0, y: 0, width: 3286, height: 728 },
    [
      { ...laptop, height: 728 },
      { ...monitor, height: 1040 },
    ],
  ],
  [
    'a bar on top of two displays, and a dock between them',
    [laptop, monitor],
    { x: 1436, y: 27, width: 1850, height: 1053 },
    [
      { x: 70, y: 27, width: 1296, height: 741 },
      { x: 1436, y: 27, width: 1850, height: 1053 },
    ],
  ],
  ['displays that are gone', [laptop], { ...monitor, width: 100 }, [laptop]],
])('the areas that panels leave free are computed for %s', (_, displays, common, areas) =>
  expect(workAreas(displays, common)).toEqual(areas),
)
