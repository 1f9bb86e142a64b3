import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authStateSchema } from '#shared/account/records'
import { insertTargetStateSchema } from '#shared/dictation/records'
import type { NoteEntry } from '#shared/notes/records'
import type { SnapshotMessage } from '#shared/snapshot/decoder'
import { SnapshotEnvelopeReceiver } from '#shared/snapshot/receiver'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { getDemoModeStatus } from '../../base/demo-state'
import type { Feature } from '../../base/feature'
import { type Host, initHost } from '../../base/host'
import { answerPages } from '../../base/requests'
import { mainState } from '../../base/state'
import { type FakeDesktop, installFakeDesktop } from '../../base/testing/fake-desktop'
import { sampleSession } from '../../base/testing/sample-snapshot'
import { createStores } from '../../database'
import { SettingsStore } from '../../settings/settings-store'
import { createSnapshotHost } from './broadcast'
import { snapshotRequests } from './requests'

let folder: string
let desktop: FakeDesktop
let stores: ReturnType<typeof createStores>
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'snapshots-'))
  desktop = installFakeDesktop()
  const logger = { ...console, info() {} }
  stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', logger })
})
afterEach(async () => {
  if (stores.kind === 'database') stores.database.closeDatabase()
  Object.assign(getDemoModeStatus(), { active: false, revision: 0 })
  await rm(folder, { recursive: true })
})

/** Opens a main window whose page decodes the snapshots that it gets, as a real page does. */
function start(features: Feature[] = []) {
  const { messages, permissions } = desktop
  const settings = new SettingsStore({ folder, platform: 'linux', locale: () => 'en' })
  const sources = { settings, stores, permissions, features }
  const host = createSnapshotHost(sources, { revealMainWindow() {}, follow() {} })
  initHost({ ...host, buildAuthState: async () => authStateSchema.parse({}) } as Host)
  answerPages(messages, { requests: snapshotRequests(sources) })
  const window = desktop.windows.create({ width: 1, height: 1, page: {} })
  mainState.mainWindow = window
  const refetch = vi.fn(
    (held?: number) => messages.ask('nuv:get-snapshot', window.page, held) as Promise<SnapshotEnvelope>,
  )
  const receiver = new SnapshotEnvelopeReceiver<AppSnapshot>({
    readBaseline: refetch,
    requestNext: () => messages.ask('nuv:refresh', window.page) as Promise<SnapshotEnvelope>,
  })
  const sent = () => window.page.received('nuv:snapshot') as SnapshotMessage<AppSnapshot>[]
  const page = {
    sent,
    refetch,
    async snapshot() {
      for (const message of sent()) await receiver.receive(message)
      return receiver.current!
    },
  }
  return { host, page, sources }
}

const note = (sessionId: string, finalText = sessionId): NoteEntry => ({
  sessionId,
  createdAt: '2026-01-01T00:00:00.000Z',
  rawText: '',
  finalText,
  hasAudio: false,
  colorTag: 'blue',
  attachments: [],
})
const textsOf = ({ notes }: AppSnapshot) => notes.map(({ finalText }) => finalText)

test('without features, a page gets the stored data, a signed-out user and no runtime program', async () => {
  const { host, page } = start()
  await stores.notes.append(note('mine'))
  await host.broadcastSnapshot()
  const snapshot = await page.snapshot()
  expect(textsOf(snapshot)).toEqual(['mine'])
  expect(snapshot).toMatchObject({
    uiLocale: { resolved: 'en' },
    auth: { status: 'unauthenticated' },
    runtime: { healthy: false },
    update: { state: 'idle' },
    phoneMic: { listening: false },
    trashCounts: { notes: 0, history: 0 },
  })
})

test('a change in memory reads no store and sends neither lists nor the selected text', async () => {
  const notes = Array.from({ length: 5_000 }, (_, index) => note(`note ${index}`))
  const list = vi.spyOn(stores.notes, 'list').mockReturnValue(notes)
  const { host, page } = start()
  await host.broadcastSnapshot()
  await vi.waitFor(async () => expect((await page.snapshot()).notes).toHaveLength(notes.length))
  list.mockClear()
  mainState.activeSession = sampleSession({ selectedText: 'selected '.repeat(10_000) })
  mainState.activePartialText = 'Dear'
  host.broadcastSessionSnapshot()

  expect(list).not.toHaveBeenCalled()
  expect(await page.snapshot()).toMatchObject({ partialText: 'Dear', notes })
  const [whole, light] = [notes, page.sent().at(-1)].map(sent => JSON.stringify(sent).length)
  expect(light! / whole!).toBeLessThan(0.01)
})

test('a saved note text is sent without the other notes, and is also in a snapshot that is just being built', async () => {
  const { host, page } = start()
  await stores.notes.append(note('first'))
  await stores.notes.append(note('second'))
  await host.broadcastSnapshot()

  const stale = await stores.notes.list()
  vi.spyOn(stores.notes, 'list').mockImplementationOnce(async () => {
    await stores.notes.updateText('first', 'changed')
    await host.broadcastNoteTextSnapshot('first')
    return stale
  })
  const read = host.broadcastSnapshot()
  expect(textsOf(await read)).toEqual(['changed', 'second'])

  const change = page.sent()[1]
  expect(change).toMatchObject({ datasets: { notes: { upsert: [{ sessionId: 'first' }] } } })
  expect(await page.snapshot()).toMatchObject({ notes: [{ finalText: 'changed' }, {}] })
  expect(page.refetch).not.toHaveBeenCalled()
})

test('during a dictation the target stays the application in which it began', async () => {
  let focusToken = 'editor'
  const target = () => insertTargetStateSchema.parse({ focusToken })
  const { host } = start([{ name: 'runtime', surroundings: async () => ({ devices: [], target: target() }) }])
  await host.broadcastSnapshot()
  mainState.activeSession = sampleSession()
  focusToken = 'our own window'
  expect(await host.buildSnapshot()).toMatchObject({ target: { focusToken: 'editor' } })
  mainState.activeSession = null
  expect(await host.buildSnapshot()).toMatchObject({ target: { focusToken: 'our own window' } })
})

test('when demo mode changes while a snapshot is being built, the stores are read again', async () => {
  const { host } = start()
  mainState.retryablePolish = { sessionId: 's', expiresAt: 1 } as typeof mainState.retryablePolish
  const list = vi.spyOn(stores.history, 'list').mockImplementationOnce(async () => {
    Object.assign(getDemoModeStatus(), { active: true, revision: 1 })
    return []
  })
  const snapshot = await host.broadcastSnapshot()
  expect(list).toHaveBeenCalledTimes(2)
  expect(snapshot).toMatchObject({ demoMode: { revision: 1 }, retryablePolish: null })

  Object.assign(getDemoModeStatus(), { active: false, revision: 2 })
  host.broadcastSessionSnapshot()
  await vi.waitFor(() => expect(mainState.lastBroadcastedSnapshot?.demoMode.revision).toBe(2))
})

test('the next snapshot that is sent builds on the one that the page has requested', async () => {
  const { host, page } = start()
  const answer = await page.refetch()
  await host.broadcastSnapshot()
  expect(page.sent()).toMatchObject([{ baseRevision: answer.revision }])
})

test('features add their members to the snapshot, and are told when macOS grants the accessibility permission', async () => {
  const runtime = { healthy: true, port: 1, mode: 'prod', version: '2', message: '' } as const
  const accessibilityGranted = vi.fn()
  const { host } = start([
    {
      name: 'runtime',
      live: () => ({ runtime }),
      surroundings: async () => ({ devices: [{ id: 'a', name: 'A', isDefault: true }], target: null }),
      accessibilityGranted,
    },
  ])
  expect(await host.buildSnapshot()).toMatchObject({ runtime, devices: [{ id: 'a' }] })
  expect(accessibilityGranted).not.toHaveBeenCalled()
  mainState.lastAxGranted = false
  expect(await host.buildSnapshot()).toMatchObject({ permissions: { accessibility: 'granted' } })
  expect(accessibilityGranted).toHaveBeenCalledOnce()
})
