import { beforeEach, expect, test } from 'vitest'
import type { DealerOverlayState } from '#shared/dealer/overlay'
import type { Rectangle } from '#shared/geometry'
import type { FakeView } from '../../main/base/testing/fake-view'
import type { DealerPaneGroup } from '../panes/pane-group'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { buildDragPresentationGeometry } from './geometry'
import { setOverlayTooltip } from './overlay'
import { syncPaneNoticeFor } from './pane-notices'

let workspace: ReturnType<typeof openSampleWorkspace>
let overlay: FakeView

beforeEach(() => {
  workspace = openSampleWorkspace('google', 'chatgpt', 'gemini')
  overlay = workspace.window.addView({ bounds: { x: 0, y: 0, width: 0, height: 0 }, show: false, page: {} })
  workspace.manager.overlayView = overlay
})

const states = () => overlay.page.received('nuv:dealer-overlay-state') as DealerOverlayState[]

function change(sourceId: 'google' | 'gemini', to: Partial<DealerPaneGroup>): void {
  Object.assign(workspace.group(sourceId), to)
  syncPaneNoticeFor(workspace.manager, sourceId)
}

test('clicks between the notices of two failed sites reach the site in the middle', () => {
  change('google', { status: 'error', debugEvent: 'did-fail-load' })
  change('gemini', { status: 'error', debugEvent: 'did-fail-load' })
  expect(overlay.bounds()).toEqual({ x: 57, y: 592, width: 886, height: 72 })
  const isCovered = (x: number) =>
    overlay.shape!.some((box: Rectangle) => x >= box.x && x < box.x + box.width)
  expect([10, 239, 240, 443, 645, 646, 885].map(isCovered)).toEqual([
    true,
    true,
    false,
    false,
    false,
    true,
    true,
  ])
  expect(states().at(-1)?.paneNotices).toMatchObject([
    { sourceId: 'google', x: 0, y: 0, width: 240, height: 72, action: { id: 'reload', label: '重试' } },
    { sourceId: 'gemini', x: 646, y: 0 },
  ])
})

test.each([
  [{ status: 'loading', title: '知乎' }, '正在加载 知乎…', 'info'],
  [{ status: 'error', debugEvent: 'render-process-gone' }, '页面崩溃，正在恢复…', 'recovery'],
  [{ status: 'error', debugEvent: 'ready-timeout' }, '页面加载超时', 'error'],
] as const)('a site that is %o says so', (state, message, tone) => {
  change('google', state)
  expect(states().at(-1)?.paneNotices).toMatchObject([{ message, tone }])
  change('google', { status: 'ready' })
  expect([states().at(-1)?.paneNotices, overlay.isShown]).toEqual([[], false])
})

test('the page hears of each state once, and of a tooltip beside the notices', () => {
  change('google', { status: 'loading' })
  syncPaneNoticeFor(workspace.manager, 'google')
  expect(states()).toHaveLength(1)
  const bubbleRect = { x: 500, y: 20, width: 80, height: 28 }
  setOverlayTooltip(workspace.manager, { bubbleRect, content: 'Reload', shortcut: [] })
  expect(states().at(-1)).toMatchObject({ tooltip: { x: 443, y: 0 }, paneNotices: [{ x: 0, y: 600 }] })
})

test('a pane that is dragged past the edge is seen as far as the window goes', () => {
  const frame = { x: -10, y: 100, width: 300, height: 200 }
  expect(buildDragPresentationGeometry(workspace.manager, frame)).toMatchObject({
    overlayBounds: { x: 0, y: 98, width: 292, height: 204 },
    visibleFrameBounds: { x: 0, y: 100, width: 290, height: 200 },
    insetLeft: 0,
    insetRight: 2,
  })
})
