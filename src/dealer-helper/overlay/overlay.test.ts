/*
 * Checks which notices the overlay's page receives and which parts of the window the overlay
 * covers. Each test changes a pane's state and syncs its notice, or sets a tooltip or notice
 * directly, then reads the messages sent to a fake page and the shape of its view. Messages and
 * removals can be checked at once, but new bubbles need polling, because the shape grows only
 * after the page reports that it has drawn.
 */
import { beforeEach, expect, test } from 'vitest'
import type { DealerOverlayState } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import type { FakeView } from '../../main/base/testing/fake-view'
import type { DealerPaneGroup } from '../panes/pane-group'
import { openSampleWorkspace, WORK_AREA } from '../testing/sample-workspace'
import { setOverlayNotice, setOverlayTooltip } from './overlay'
import { syncPaneNoticeFor } from './pane-notices'

let workspace: ReturnType<typeof openSampleWorkspace>
let overlay: FakeView

beforeEach(() => {
  workspace = openSampleWorkspace('google', 'chatgpt', 'gemini')
  overlay = workspace.window.addView({ bounds: WORK_AREA, page: {} })
  // Both fields are needed: without a view the setters return early, and until `overlayLoaded` is
  // true nothing is sent or clipped.
  Object.assign(workspace.manager, { overlayView: overlay, overlayLoaded: true })
})

const states = () => overlay.page.received('nuv:dealer-overlay-state') as DealerOverlayState[]

/**
 * Nothing watches the group's fields, so the notice changes only through the sync call after the
 * assignment.
 */
function change(sourceId: 'google' | 'gemini', to: Partial<DealerPaneGroup>): void {
  Object.assign(workspace.group(sourceId), to)
  syncPaneNoticeFor(workspace.manager, sourceId)
}

/** Returns those of the x coordinates at which the overlay covers the sites and takes clicks. */
const covered = (...points: number[]) =>
  points.filter(x => overlay.shape!.some((box: Rectangle) => x >= box.x && x < box.x + box.width))

test('clicks between the notices of two failed sites reach the site in the middle', async () => {
  change('google', { status: 'error', debugEvent: 'did-fail-load' })
  change('gemini', { status: 'error', debugEvent: 'did-fail-load' })
  // The bubbles span 57 to 297 and 703 to 943, with the right edge excluded: 296 is covered, 297
  // isn't.
  await expect.poll(() => covered(56, 57, 296, 297, 500, 702, 703, 942, 943)).toEqual([57, 296, 703, 942])
  expect(states().at(-1)?.paneNotices).toMatchObject([
    { sourceId: 'google', x: 57, y: 592, width: 240, height: 72, action: { id: 'reload', label: '重试' } },
    { sourceId: 'gemini', x: 703, y: 592 },
  ])
})

test('the notices of five sites side by side do not overlap each other, nor a notice that belongs to no site', () => {
  const { manager, window } = openSampleWorkspace('google', 'chatgpt', 'gemini', 'kimi', 'zhihu')
  const view = window.addView({ bounds: WORK_AREA, page: {} })
  Object.assign(manager, { overlayView: view, overlayLoaded: true })
  for (const group of manager.groups) {
    group.status = 'error'
    syncPaneNoticeFor(manager, group.sourceId)
  }
  // This bubble spans 450 to 550 and so meets only the third site's notice, at 418 to 580.
  setOverlayNotice(manager, { bubbleRect: { x: 450, y: 632, width: 100, height: 36 }, content: 'Copied' })
  const [state] = view.page.received('nuv:dealer-overlay-state').slice(-1) as DealerOverlayState[]
  expect(state!.paneNotices.map(({ x, width }) => [x, width])).toEqual([
    [32, 161],
    [225, 161],
    [418, 162],
    [612, 162],
    [806, 162],
  ])
  // The site's notice starts at 592, so this one moves up to 592 - 8 - 36 = 548.
  expect(state!.notice).toMatchObject({ x: 450, y: 548 })
})

test('a new bubble appears once the page has drawn it, and a removed one disappears at once', async () => {
  change('google', { status: 'loading' })
  await expect.poll(() => covered(100, 800)).toEqual([100])
  let draw = () => {}
  // From here on, drawing stays pending until `draw` is called. Each refresh replaces `draw`, so
  // it finishes the latest one.
  overlay.page.drawn = () => new Promise(resolve => (draw = resolve))
  change('google', { status: 'ready' })
  expect(covered(100, 800)).toEqual([])
  change('gemini', { status: 'loading' })
  expect(covered(100, 800)).toEqual([])
  draw()
  await expect.poll(() => covered(100, 800)).toEqual([800])
})

test.each([
  [{ status: 'loading', title: '知乎' }, '正在加载 知乎…', 'info'],
  [{ status: 'error', debugEvent: 'render-process-gone' }, '页面崩溃，正在恢复…', 'recovery'],
  [{ status: 'error', debugEvent: 'ready-timeout' }, '页面加载超时', 'error'],
] as const)('a notice tells the user that a site is %o', (state, message, tone) => {
  change('google', state)
  expect(states().at(-1)?.paneNotices).toMatchObject([{ message, tone }])
  change('google', { status: 'ready' })
  // No polling here: bubbles that are no longer wanted are cut from the shape before the refresh
  // waits for drawing.
  expect([states().at(-1)?.paneNotices, overlay.shape]).toEqual([[], []])
})

test('the overlay page gets each state only once, with the tooltip beside the notices', () => {
  change('google', { status: 'loading' })
  // The notice equals the stored one, so this second sync returns before any refresh.
  syncPaneNoticeFor(workspace.manager, 'google')
  expect(states()).toHaveLength(1)
  const bubbleRect = { x: 500, y: 20, width: 80, height: 28 }
  setOverlayTooltip(workspace.manager, { bubbleRect, content: 'Reload', shortcut: [] })
  // A loading notice has no action and is 44 high, which puts it at 620 instead of 592; both end 8
  // above the frame's lower edge at 672.
  expect(states().at(-1)).toMatchObject({ tooltip: { x: 500, y: 20 }, paneNotices: [{ x: 57, y: 620 }] })
})
