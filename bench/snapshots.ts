import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { authStateSchema } from '#shared/account/records'
import type { SnapshotMessage } from '#shared/snapshot/decoder'
import { SnapshotEnvelopeReceiver } from '#shared/snapshot/receiver'
import type { AppSnapshot } from '#shared/snapshot/records'
import { fromMessageText, toMessageText } from '../platform/desktop/chromium/page/message-text.js'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { createSnapshotHost } from '../src/main/app/snapshot/broadcast'
import { snapshotRequests } from '../src/main/app/snapshot/requests'
import { type Host, initHost } from '../src/main/base/host'
import { answerPages } from '../src/main/base/requests'
import { mainState } from '../src/main/base/state'
import { installFakeDesktop } from '../src/main/base/testing/fake-desktop'
import { sampleSession } from '../src/main/base/testing/sample-snapshot'
import { createStores } from '../src/main/database'
import { SettingsStore } from '../src/main/settings/settings-store'
import { ENTRIES, FILLED, fillAccount, NOTES } from './filled-account'
import { compare, type Measurement } from './measurement'

const ROUNDS = 15
const AIM = 1
const EDIT_LIMIT_MS = 30
const EDITED_NOTE = 5_000

/**
 * Compares the time to send a page the text of a running dictation with the time for the whole snapshot, the
 * state that a new page gets. Also measures the time to store a changed note and send it.
 */
export async function measureSnapshots(): Promise<Measurement[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-snapshots-'))
  const { messages, permissions, windows } = installFakeDesktop()
  const logger = { ...console, info() {} }
  const stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', logger })
  if (stores.kind !== 'database') throw new Error('The database could not be opened')
  try {
    fillAccount(stores.database.openDatabase())
    const settings = new SettingsStore({ folder, platform: 'linux', locale: () => 'en' })
    const sources = { settings, stores, permissions, features: [] }
    const host = createSnapshotHost(sources, { revealMainWindow() {}, follow() {} })
    initHost({ ...host, buildAuthState: async () => authStateSchema.parse({}) } as Host)
    answerPages(messages, { requests: snapshotRequests(sources) })
    const window = windows.create({ width: 1, height: 1, page: {} })
    mainState.mainWindow = window
    mainState.activeSession = sampleSession()

    const cross = (message: unknown) =>
      fromMessageText(toMessageText(message)) as SnapshotMessage<AppSnapshot>
    const openPage = () =>
      new SnapshotEnvelopeReceiver<AppSnapshot>({
        readBaseline: async held => cross(await messages.ask('nuv:get-snapshot', window.page, held)),
        requestNext: async () => cross(await messages.ask('nuv:refresh', window.page)),
      })
    let page = openPage()
    const hear = () => {
      if (!page.accept(cross(window.page.received('nuv:snapshot').at(-1)))) {
        throw new Error('The page missed a snapshot')
      }
    }
    await host.broadcastSnapshot()

    const whole = async () => {
      const start = performance.now()
      page = openPage()
      await page.read()
      const isThere = () => page.current?.notes.length === NOTES && page.current.history.length === ENTRIES
      await waitUntil('the page has everything', isThere, { every: 0 })
      return performance.now() - start
    }
    const partial = () => {
      const start = performance.now()
      mainState.activePartialText = `${mainState.activePartialText ?? ''} word`
      host.broadcastSessionSnapshot({ skipSideEffects: true })
      hear()
      return performance.now() - start
    }
    const edit = async () => {
      const { sessionId, finalText } = page.current!.notes[EDITED_NOTE]!
      const start = performance.now()
      await stores.notes.updateText(sessionId, `${finalText}!`)
      await host.broadcastNoteTextSnapshot(sessionId)
      hear()
      return performance.now() - start
    }
    const [wholeTime, partialTime, editTime] = await compare(ROUNDS, whole, partial, edit)
    const share = (partialTime! / wholeTime!) * 100
    return [
      {
        name: `partial text to a page, ${FILLED}`,
        value: share,
        unit: '% of a whole snapshot',
        aim: `under ${AIM}`,
        met: share < AIM,
      },
      {
        name: `a changed note to a page, ${FILLED}`,
        value: editTime!,
        unit: 'ms',
        aim: `under ${EDIT_LIMIT_MS}`,
        met: editTime! < EDIT_LIMIT_MS,
      },
    ]
  } finally {
    stores.database.closeDatabase()
    await rm(folder, { recursive: true })
  }
}
