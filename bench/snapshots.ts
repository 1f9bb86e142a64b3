import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { authStateSchema } from '#shared/records/account'
import type { AppSnapshot } from '#shared/records/snapshot'
import { SnapshotEnvelopeReceiver, type SnapshotMessage } from '#shared/snapshot/decoder'
import { fromMessageText, toMessageText } from '../platform/desktop/chromium/page/message-text.js'
import { createSnapshotHost } from '../src/main/app/snapshot/broadcast'
import { snapshotRequests } from '../src/main/app/snapshot/requests'
import { type Host, initHost } from '../src/main/base/host'
import { answerPages } from '../src/main/base/requests'
import { mainState } from '../src/main/base/state'
import { installFakeDesktop } from '../src/main/base/testing/fake-desktop'
import { sampleSession } from '../src/main/base/testing/sample-snapshot'
import { createStores } from '../src/main/database'
import { SettingsStore } from '../src/main/settings/settings-store'
import { compare, type Measurement } from './measurement'

const ENTRIES = 5_000
const ROUNDS = 15
const AIM = 1
const TEXT = 'We meet at three, and somebody brings the figures of the last quarter. '.repeat(4)

/** What a partial text costs on its way into a page, as a share of the whole snapshot that a new page gets. */
export async function measureSnapshots(): Promise<Measurement[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-snapshots-'))
  const { messages, permissions, windows } = installFakeDesktop()
  const logger = { ...console, info() {} }
  const stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', logger })
  if (stores.kind !== 'database') throw new Error('The database could not be opened')
  try {
    fill(stores)
    const settings = new SettingsStore({ folder, platform: 'linux', locale: () => 'en' })
    const sources = { settings, stores, permissions, features: [] }
    const host = createSnapshotHost(sources, { revealMainWindow() {}, follow() {} })
    initHost({ ...host, buildAuthState: async () => authStateSchema.parse({}) } as Host)
    answerPages(messages, { requests: snapshotRequests(sources) })
    const window = windows.create({ width: 1, height: 1, page: {} })
    mainState.mainWindow = window
    mainState.activeSession = sampleSession()

    type Message = SnapshotMessage<AppSnapshot>
    const page = new SnapshotEnvelopeReceiver<AppSnapshot>(async () => {
      throw new Error('The page missed a snapshot')
    })
    const cross = (message: unknown) => page.accept(fromMessageText(toMessageText(message)) as Message)
    await host.broadcastSnapshot()

    const whole = async () => {
      const start = performance.now()
      cross(await messages.ask('nuv:get-snapshot', window.page))
      return performance.now() - start
    }
    const partial = () => {
      const start = performance.now()
      mainState.activePartialText = `${mainState.activePartialText ?? ''} word`
      host.broadcastSessionSnapshot({ skipSideEffects: true })
      if (!cross(window.page.received('nuv:snapshot').at(-1))) throw new Error('The page missed a snapshot')
      return performance.now() - start
    }
    const [wholeTime, partialTime] = await compare(ROUNDS, whole, partial)
    const share = (partialTime! / wholeTime!) * 100
    return [
      {
        name: `partial text to a page, with ${ENTRIES} notes and ${ENTRIES} history entries stored`,
        value: share,
        unit: '% of a whole snapshot',
        aim: `under ${AIM}`,
        met: share < AIM,
      },
    ]
  } finally {
    stores.database.closeDatabase()
    await rm(folder, { recursive: true })
  }
}

function fill({ database }: { database: { openDatabase(): import('better-sqlite3').Database } }): void {
  const db = database.openDatabase()
  const note = db.prepare('INSERT INTO notes (session_id, created_at, final_text) VALUES (?, ?, ?)')
  const entry = db.prepare('INSERT INTO history (session_id, created_at, payload_json) VALUES (?, ?, ?)')
  db.transaction(() => {
    for (let index = 0; index < ENTRIES; index++) {
      const createdAt = new Date(index * 1000).toISOString()
      note.run(`note-${index}`, createdAt, TEXT)
      const sessionId = `entry-${index}`
      const stored = {
        sessionId,
        createdAt,
        target: {},
        state: 'done',
        rawText: TEXT,
        finalText: TEXT,
        model: '',
      }
      entry.run(sessionId, createdAt, JSON.stringify(stored))
    }
  })()
}
