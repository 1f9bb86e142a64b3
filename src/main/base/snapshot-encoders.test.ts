import { expect, test } from 'vitest'
import type { AppWindow } from '#desktop/contract'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import { capsuleWindowSnapshotSchema } from '#shared/snapshot/records'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { encodeAnswerFor, sendEncodedSnapshot } from './snapshot-encoders'
import { mainState } from './state'
import { sampleSnapshot } from './testing/sample-snapshot'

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

test('each channel of a page has its own sequence of snapshots, which restarts when the page reloads', () => {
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

test('sending a snapshot doesn’t throw when the page is gone or there is no window', () => {
  const { window, page } = openWindow()
  page.send = () => {
    throw new Error('gone')
  }
  sendEncodedSnapshot(window, 'a', snapshot())
  sendEncodedSnapshot(null, 'a', snapshot())
})

const withFolder = () =>
  stampSnapshotRevision(sampleSnapshot({ folders: [{ id: 'f', name: 'Work', createdAt: '' }] }))

test('an answer contains only the parts of a snapshot that the page lacks, also when the snapshot is a member of a result', () => {
  const { window, page } = openWindow()
  const told = withFolder()
  sendEncodedSnapshot(window, 'nuv:snapshot', told)
  expect(encodeAnswerFor(window.page, told)).toMatchObject({ datasets: {} })
  const other = openWindow().window.page
  expect(encodeAnswerFor(other, { ok: true, snapshot: told })).toMatchObject({
    ok: true,
    snapshot: { baseRevision: null, datasets: { folders: told.folders } },
  })
  expect(encodeAnswerFor(window.page, page)).toBe(page)
})

test('snapshots for the HUD come without lists, since it shows none', () => {
  const { window, sent } = openWindow()
  mainState.hudWindow = window
  sendEncodedSnapshot(window, 'nuv:snapshot', withFolder())
  expect(sent[0]).toMatchObject({ datasets: { folders: [] } })
  mainState.hudWindow = null
})
