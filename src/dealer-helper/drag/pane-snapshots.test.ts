/*
 * Checks how sites are swapped for screenshots during a drag and back afterwards. Each test opens
 * a workspace with one site on a fake clock, starts a freeze, then steps through the time limits
 * while it plays the two pages: the site that delivers a picture and paints, and the workspace's
 * page that confirms it has painted. What matters is the order: the site must stay visible until
 * its screenshot stands in for it, and the screenshot must stay until the site is back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DealerPaneSnapshotMessage } from '#shared/dealer/overlay'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { dragStart } from './pane-drag'
import { beginDragFreeze, dragPrepare, endDragFreeze, markPaneSnapshotPainted } from './pane-snapshots'

// The fake clock drives Date.now as well as the timers, so waiting also ages the stored
// screenshots.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openOne() {
  const { manager, window, view } = openSampleWorkspace('google')
  const site = view('google')
  let captures = 0
  // Each capture returns one byte, its own number, so the first is [1], which is "AQ==" in base64.
  site.page.picture = async () => new Uint8Array([++captures])
  const messages = () =>
    window.page.received(EVENT_CHANNELS.dealerPaneSnapshot) as DealerPaneSnapshotMessage[]
  return {
    manager,
    site,
    captures: () => captures,
    /** Last message that told the workspace's page which screenshot to show in place of the site. */
    shown: () => messages().at(-1),
    // The async variant also lets pending promises continue, so `wait(0)` finishes a capture
    // without moving the clock.
    wait: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
  }
}

test('a site is hidden once its screenshot is painted, and the screenshot stays until the site is painted again', async () => {
  const { manager, site, shown, wait } = openOne()
  beginDragFreeze(manager)
  await wait(0)
  expect(shown()).toMatchObject({ dataUrl: 'data:image/jpeg;base64,AQ==' })
  expect(site.isShown).toBe(true)
  markPaneSnapshotPainted(manager, 'google', shown()!.token!)
  expect(site.isShown).toBe(false)
  // Holds back the site's painting until the test calls this, to look at the moment when site and
  // screenshot are both there.
  let finishDrawing = () => {}
  site.page.drawn = () => new Promise(resolve => (finishDrawing = resolve))
  endDragFreeze(manager)
  await wait(0)
  expect([site.isShown, shown()?.dataUrl]).toEqual([true, 'data:image/jpeg;base64,AQ=='])
  finishDrawing()
  await wait(0)
  expect(shown()).toMatchObject({ dataUrl: null, token: null })
})

test('a site stays visible while a new screenshot is taken, even if an older one is painted', async () => {
  const { manager, site, wait } = openOne()
  // A capture time of 0 is far older than the 1000 ms for which a screenshot counts as fresh, so
  // the freeze takes a new one.
  manager.groups[0]!.cachedSnapshot = { dataUrl: 'old', capturedAt: 0, token: 1 }
  let finish = (_: Uint8Array) => {}
  site.page.picture = () => new Promise(resolve => (finish = resolve))
  beginDragFreeze(manager)
  // 900 ms is past the 500 ms for painting but within the 1000 ms for a capture. The countdown to
  // hiding starts only when the capture has ended.
  await wait(900)
  markPaneSnapshotPainted(manager, 'google', 1)
  expect(site.isShown).toBe(true)
  finish(new Uint8Array([1]))
  await wait(0)
  markPaneSnapshotPainted(manager, 'google', manager.drag.lastSnapshotToken)
  expect(site.isShown).toBe(false)
})

test('a site is hidden after 500 ms if the workspace page does not confirm its screenshot', async () => {
  const { manager, site, wait } = openOne()
  beginDragFreeze(manager)
  await wait(499)
  expect(site.isShown).toBe(true)
  await wait(1)
  expect(site.isShown).toBe(false)
})

test('a drag right after the press uses the screenshot taken at the press', async () => {
  const { manager, captures, shown, wait } = openOne()
  dragPrepare(manager, 'google')
  dragStart(manager, 'google')
  await wait(500)
  endDragFreeze(manager)
  dragPrepare(manager, 'google')
  beginDragFreeze(manager)
  // Needs no wait: the stored screenshot is 500 ms old, still fresh, and the freeze sends it at
  // once.
  expect([captures(), shown()?.token]).toEqual([1, 1])
  endDragFreeze(manager)
  // By now the first screenshot is about 2500 ms old, so the next freeze takes the second.
  await wait(2000)
  beginDragFreeze(manager)
  await wait(0)
  expect([captures(), shown()?.token]).toEqual([2, 2])
})

test.each<[string, () => Promise<Uint8Array>]>([
  ['refuses', () => Promise.reject(new Error('Gone'))],
  ['shows nothing', async () => new Uint8Array()],
  ['hangs', () => new Promise(() => {})],
])(
  'a site that %s when a screenshot is taken is replaced by its last screenshot, or by none',
  async (_, picture) => {
    const { manager, site, shown, wait } = openOne()
    site.page.picture = picture
    beginDragFreeze(manager)
    // Covers the slowest case, the hanging site: 1000 ms until the capture is given up, then 500
    // ms until the site is hidden.
    await wait(1500)
    expect([site.isShown, shown()?.dataUrl]).toEqual([false, null])
    endDragFreeze(manager)
    manager.groups[0]!.cachedSnapshot = { dataUrl: 'old', capturedAt: 0, token: 1 }
    // Starting again at once raises the freeze generation, so the removal still pending from the
    // freeze before is dropped and can't clear the old screenshot.
    beginDragFreeze(manager)
    markPaneSnapshotPainted(manager, 'google', 1)
    await wait(1500)
    expect([site.isShown, shown()?.dataUrl]).toEqual([false, 'old'])
  },
)

test('a drag that ends before a site is hidden leaves the site visible', async () => {
  const { manager, site, wait } = openOne()
  beginDragFreeze(manager)
  await wait(100)
  endDragFreeze(manager)
  // Goes past the moment when the 500 ms timer fires. It finds a newer freeze generation and hides
  // nothing.
  await wait(1000)
  expect(site.isShown).toBe(true)
})
