import { expect, test } from 'vitest'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { computeWorkspaceLayout } from './layout'

const bounds = { x: 0, y: 25, width: 1000, height: 700 }
const ids: DealerSourceId[] = ['google', 'chatgpt', 'gemini', 'kimi', 'qwen']

test.each([
  [1, [[24, 952]]],
  [
    3,
    [
      [24, 306],
      [346, 307],
      [669, 307],
    ],
  ],
  [
    5,
    [
      [24, 177],
      [217, 177],
      [410, 178],
      [604, 178],
      [798, 178],
    ],
  ],
])('%i panes fill the width to the pixel', (count, places) => {
  const { panes, headerBounds, contentBounds } = computeWorkspaceLayout(bounds, ids.slice(0, count), null)
  expect(panes.map(({ frameBounds: { x, width } }) => [x, width])).toEqual(places)
  expect(panes[0]?.frameBounds).toMatchObject({ y: 105, height: 592 })
  expect([headerBounds.height, contentBounds.y, contentBounds.height]).toEqual([64, 89, 636])
})

test('an expanded pane fills the whole area', () => {
  const { panes } = computeWorkspaceLayout(bounds, ids, 'gemini')
  expect(panes.map(({ sourceId, frameBounds }) => [sourceId, frameBounds])).toEqual([
    ['gemini', { x: 24, y: 105, width: 952, height: 592 }],
  ])
})

test('where there is no room, panes have no size', () => {
  const { panes } = computeWorkspaceLayout({ x: 0, y: 0, width: 40, height: 60 }, ids.slice(0, 2), null)
  expect(panes.map(({ frameBounds: { width, height } }) => [width, height])).toEqual([
    [0, 0],
    [0, 0],
  ])
})
