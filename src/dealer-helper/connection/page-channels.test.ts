import { beforeEach, expect, test } from 'vitest'
import { IPC_CHANNELS } from '#shared/ipc/channels'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { registerDealerHelperIpc } from './page-channels'

let workspace: ReturnType<typeof openSampleWorkspace>

beforeEach(() => {
  workspace = openSampleWorkspace('google', 'baidu')
  registerDealerHelperIpc(workspace.desktop.messages, workspace.manager)
})

const say = (channel: keyof typeof IPC_CHANNELS, payload?: unknown) =>
  workspace.desktop.messages.ask(IPC_CHANNELS[channel], workspace.window.page, payload)

test('pages can focus, expand and close sites, and invalid requests are ignored', async () => {
  const { manager, order } = workspace
  await say('dealerPaneAction', { sourceId: 'baidu', action: 'focus' })
  expect(manager.activeSourceId).toBe('baidu')
  await say('dealerPaneAction', { sourceId: 'baidu', action: 'expand' })
  expect(manager.expandedSourceId).toBe('baidu')
  for (const request of [
    { sourceId: 'baidu', action: 'explode' },
    { sourceId: 'nobody', action: 'close' },
    null,
  ])
    await say('dealerPaneAction', request)
  expect(order()).toEqual(['google', 'baidu'])
  await say('dealerPaneAction', { sourceId: 'baidu', action: 'close' })
  expect(order()).toEqual(['google'])
})

test('a dragged pane follows valid moves and ignores one with a negative sequence number', async () => {
  const { manager, group } = workspace
  const move = {
    sourceId: 'google',
    frameBounds: { x: 5, y: 80, width: 400, height: 500 },
    rendererSentAt: 1,
  }
  await say('dealerDragStart', { sourceId: 'google' })
  const before = group('google').currentFrameBounds
  await say('dealerDragMove', { ...move, seq: -1 })
  manager.drag.coordinator.flushPendingNow()
  expect(group('google').currentFrameBounds).toEqual(before)
  await say('dealerDragMove', { ...move, seq: 1.5 })
  manager.drag.coordinator.flushPendingNow()
  expect(group('google').currentFrameBounds).toMatchObject({ x: 5 })
})
