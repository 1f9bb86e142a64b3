/*
 * Runs the workspace view in a page, with a recorder in place of the desktop API. Tests show a
 * snapshot, pull at elements with the pointer, and then compare the recorded requests or the
 * position of a pane. All tests share one page, so each begins by restoring the normal state and
 * emptying the record. `takeCalls` hands out only the calls since it was last used.
 */
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { dealerStateSchema } from '#shared/dealer/records'
import type { DealerDragCommit, DealerDragMove } from '#shared/dealer/requests'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { SourcePage } from '../../../../test/support/source-page'
import { computeWorkspaceLayout } from '../../../dealer-helper/workspace/layout'
import { sampleSnapshot } from '../../../main/base/testing/sample-snapshot'

const WINDOW = { x: 0, y: 0, width: 780, height: 580 }
const GRIP = '[aria-label=Google] .dealer-pane__grip'
/**
 * Has to be an image that really loads, because the report that a picture is on the screen starts
 * from its `load` event.
 */
const DOT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/dealer-workspace.tsx'))
})
afterAll(() => page?.close())
beforeEach(async () => {
  // The order matters: a pane from the previous test may still be on its way back, and the record
  // is emptied last so that requests made meanwhile don't count.
  await show()
  await expect.poll(() => page.call('titles')).toEqual(['Google', 'Baidu'])
  await googleIsInPlace()
  await page.call('takeCalls')
})

/**
 * Comes from the layout function of the helper process, so the expected coordinates follow any
 * change to it.
 */
const layout = computeWorkspaceLayout(WINDOW, ['google', 'baidu'], null)

function snapshotWith(state: { draggingSourceId?: DealerSourceId }) {
  // Google gets its title as it is; the other pane falls back to a translation key, which the
  // English locale set below turns into "Baidu".
  const panes = layout.panes.map(pane => ({
    ...pane,
    title: { google: 'Google' }[pane.sourceId as 'google'] ?? '百度',
  }))
  const dealer = dealerStateSchema.parse({ ...layout, ...state, active: true, query: 'swim', panes })
  const snapshot = sampleSnapshot({ dealer })
  return { ...snapshot, uiLocale: { ...snapshot.uiLocale, resolved: 'en' } }
}
const show = () => page.call('show', snapshotWith({}))
/** Waits until the pane is back in its place, which takes a moment after a drag. */
async function googleIsInPlace(): Promise<void> {
  const { x, y } = layout.panes[0]!.frameBounds
  await expect.poll(() => page.call('cornerOf', 'Google')).toEqual([x, y])
}

type Call = [name: string, argument?: unknown]
const takeCalls = () => page.call('takeCalls') as Promise<Call[]>
/**
 * Gives the argument of the first call with that name, or undefined if there is none.
 */
const argumentOf = (calls: Call[], wanted: string) => calls.find(([name]) => name === wanted)?.[1]
/** Names of the page's requests, each once: a pane that moves under the resting pointer repeats one. */
const namesOf = (calls: Call[]) => [
  ...new Set(calls.map(([name]) => name).filter(name => !name.startsWith('overlay'))),
]

test('pressing a header and hardly moving the pointer only focuses the pane', async () => {
  // Coming near the header already sends the prepare request. The short pull then ends as a press,
  // with no start or commit.
  await page.pull(GRIP, { dx: 2, dy: -2 })
  expect(await takeCalls()).toEqual([
    ['dealerDragPrepare', { sourceId: 'google' }],
    ['dealerPaneAction', { sourceId: 'google', action: 'focus' }],
  ])
})

test('a dragged pane can’t leave the workspace, and its moves are numbered across all drags', async () => {
  const drags = []
  // Both distances are far wider than the 780 pixel workspace, so the pane must stop at the right
  // edge and then at the left one.
  for (const dx of [2000, -2000]) {
    await googleIsInPlace()
    await page.pull(GRIP, { dx, dy: 30 })
    const calls = await takeCalls()
    expect(namesOf(calls)).toEqual([
      ...['dealerDragPrepare', 'dealerDragStart', 'dealerDragMove', 'dealerDragCommit'],
    ])
    const move = argumentOf(calls, 'dealerDragMove') as DealerDragMove
    const { lastSeq, finalFrameBounds } = argumentOf(calls, 'dealerDragCommit') as DealerDragCommit
    // The commit has to carry the place that was last sent as a move, or the pane would jump when
    // dropped.
    expect(finalFrameBounds).toEqual(move.frameBounds)
    drags.push({ seq: move.seq, lastSeq, x: move.frameBounds.x })
  }
  const { width } = layout.panes[0]!.frameBounds
  // Stopped at the right, `x` is the workspace width less the pane width; at the left it is 0. The
  // second drag goes on with number 2 and doesn't restart at 1.
  expect(drags).toEqual([
    { seq: 1, lastSeq: 1, x: WINDOW.width - width },
    { seq: 2, lastSeq: 2, x: 0 },
  ])
})

test('a dropped pane stays where it is until the helper process reports its new place', async () => {
  const { x, y } = layout.panes[0]!.frameBounds
  // This snapshot marks the pane as dragged but still has its old bounds. The 100 pixels found
  // after the drop therefore come from the drag and not from the state.
  await page.call('showOnceDragged', snapshotWith({ draggingSourceId: 'google' }))
  await page.pull(GRIP, { dx: 100, dy: 0 })
  await page.call('framesPass')
  expect(await page.call('cornerOf', 'Google')).toEqual([x + 100, y])
  // Only a state without a dragged site makes the pane take its reported bounds again.
  await show()
  await googleIsInPlace()
})

test('a drag is cancelled when another application gets the focus', async () => {
  await page.call('turnAwayAtFirstMove')
  await page.pull(GRIP, { dx: 100, dy: 0 })
  // The drag had started, so it must end with a cancel; neither a move nor a commit may follow.
  expect(namesOf(await takeCalls())).toEqual(['dealerDragPrepare', 'dealerDragStart', 'dealerDragCancel'])
})

test('a control in the header works, and can’t be used to drag the pane', async () => {
  // A pull of 1 pixel still counts as a click on the control. The 30 pixel pull from the other
  // control must leave no request, neither its own nor one for a drag.
  await page.pull('[aria-label=Google] [aria-label="Copy link"]', { dx: 1, dy: 0 })
  await page.pull('[aria-label=Google] [aria-label="Back"]', { dx: 30, dy: 0 })
  expect(await takeCalls()).toEqual([['dealerPaneAction', { sourceId: 'google', action: 'copy-url' }]])
})

test('each picture that replaces a site is reported once, when it is on the screen', async () => {
  const painted: Call[] = []
  // The token is the key of the image. A second 4 keeps the same element, which doesn't load
  // again; null is never reported; 5 makes a new element that loads, though the picture is the
  // same.
  for (const token of [4, 4, null, 5]) {
    await page.call('showPicture', { sourceId: 'baidu', dataUrl: DOT, token })
    // The report is sent two frames after loading, so reading the record at once would miss it.
    await page.call('framesPass')
    painted.push(...(await takeCalls()))
  }
  expect(painted).toEqual([4, 5].map(token => ['dealerPaneSnapshotPainted', { sourceId: 'baidu', token }]))
})
