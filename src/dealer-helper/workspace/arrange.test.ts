import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDesktop } from '../../main/base/desktop'
import { type FakeScreen, fakeDisplay } from '../../main/base/testing/fake-desktop'
import { acknowledgeShellSettledPaint, beginDragFreeze } from '../drag/pane-snapshots'
import { openSampleWorkspace, WORK_AREA } from '../testing/sample-workspace'
import { collapse, expand, reconcileToCurrentDisplay, refreshWorkspaceLayout } from './arrange'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a pane slides to its place ever more slowly, and then the animation stops', () => {
  const { manager, group, reports } = openSampleWorkspace('google')
  const pane = group('google')
  const { x } = pane.currentFrameBounds!
  pane.currentFrameBounds = { ...pane.currentFrameBounds!, x: x - 100 }
  refreshWorkspaceLayout(manager, false)
  const way = Array.from({ length: 14 }, () => {
    vi.advanceTimersByTime(16)
    return pane.currentFrameBounds!.x - x + 100
  })
  expect(way.slice(0, 7)).toEqual([28, 48, 63, 73, 81, 86, 90])
  expect([way.at(-2)! < 100, way.at(-1)]).toEqual([true, 100])
  vi.advanceTimersByTime(1000)
  expect([reports(), vi.getTimerCount()]).toEqual([14, 0])
})

test('an expanded site hides the others until it is collapsed', () => {
  const { manager, view } = openSampleWorkspace('google', 'chatgpt', 'gemini')
  const shown = () => manager.groups.map(({ sourceId }) => view(sourceId).isShown)
  expand(manager, 'chatgpt')
  expect(shown()).toEqual([false, true, false])
  expect(manager.getState()).toMatchObject({
    windowCount: 3,
    expandedSourceId: 'chatgpt',
    panes: [{ sourceId: 'chatgpt', frameBounds: { x: 24, y: 80, width: 952 } }],
  })
  collapse(manager)
  expect(shown()).toEqual([true, true, true])
})

test('sites replace their screenshots when another layout ends the slide of a dropped pane', async () => {
  const { manager, group, view } = openSampleWorkspace('google', 'chatgpt')
  manager.liftedSourceId = 'google'
  beginDragFreeze(manager)
  await vi.advanceTimersByTimeAsync(1000)
  group('google').currentFrameBounds = WORK_AREA
  refreshWorkspaceLayout(manager, false)
  vi.advanceTimersByTime(32)
  expect([view('google').isShown, manager.liftedSourceId]).toEqual([false, 'google'])

  expand(manager, 'google')
  expect([view('google').isShown, manager.liftedSourceId]).toEqual([false, null])
  acknowledgeShellSettledPaint(manager, manager.getState().settleHandoffToken)
  expect(view('google').isShown).toBe(true)
})

test('the workspace fills the display that its window is on, and reports nothing if nothing has changed', () => {
  const { manager, window, view, reports } = openSampleWorkspace('google')
  reconcileToCurrentDisplay(manager)
  expect(reports()).toBe(0)

  const second = { x: 1000, y: 0, width: 2000, height: 1200 }
  const screen = getDesktop().screen as FakeScreen
  screen.all = [...screen.all, fakeDisplay(2, second)]
  window.setBounds({ x: 900 })
  reconcileToCurrentDisplay(manager)
  expect([window.bounds(), reports()]).toEqual([second, 1])
  expect(view('google').bounds()).toEqual({ x: 24, y: 116, width: 1952, height: 1056 })

  window.setBounds({ x: 1200 })
  reconcileToCurrentDisplay(manager)
  expect(window.bounds()).toEqual(second)
})
