import { expect, test } from 'vitest'
import type { AppWindow } from '#desktop/contract'
import { capsuleWindowSnapshotSchema } from '#shared/records/snapshot'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { sendEncodedSnapshot } from './snapshot-encoders'

function openWindow() {
  const sent: SnapshotEnvelope[] = []
  const loadListeners: (() => void)[] = []
  const page = {
    isDestroyed: () => false,
    send: (_: string, envelope: SnapshotEnvelope) => void sent.push(envelope),
    onLoadStarted: (listener: () => void) => void loadListeners.push(listener),
  }
  const window = { page, isDestroyed: () => false } as unknown as AppWindow
  return { window, page, sent, loadListeners }
}

const snapshot = () => capsuleWindowSnapshotSchema.parse({})

test('each channel of a page has its own sequence, which begins anew when the page loads', () => {
  const { window, sent, loadListeners } = openWindow()
  for (const channel of ['a', 'a', 'b', 'a']) sendEncodedSnapshot(window, channel, snapshot())
  for (const listener of loadListeners) listener()
  sendEncodedSnapshot(window, 'a', snapshot())
  const [first, second] = sent
  expect(loadListeners).toHaveLength(1)
  expect(sent.map(envelope => envelope.baseRevision)).toEqual([
    null,
    first!.revision,
    null,
    second!.revision,
    null,
  ])
})

test('a send that fails or has nowhere to go disturbs nobody', () => {
  const { window, page } = openWindow()
  page.send = () => {
    throw new Error('gone')
  }
  sendEncodedSnapshot(window, 'a', snapshot())
  sendEncodedSnapshot(null, 'a', snapshot())
})
