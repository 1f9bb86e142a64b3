import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Feature } from '../base/feature'
import { type Host, initHost } from '../base/host'
import { noteAttachmentFiles } from '../notes/attachment-files'
import { temporaryRecordings } from '../recordings/testing/temporary-recordings'
import { SettingsStore } from '../settings/settings-store'
import { removeFormerFiles } from './former-files'
import { trashFeature } from './trash'

let home: ReturnType<typeof temporaryRecordings>
const removeNoteAttachmentsDir = vi.fn()
const log = vi.fn()

beforeEach(() => {
  log.mockClear()
  vi.spyOn(console, 'info').mockImplementation(log)
  vi.spyOn(console, 'warn').mockImplementation(log)
  home = temporaryRecordings()
  home.addNote('old')
  home.write('note-recordings/.trash/old.ogg')
  const fortyDaysAgo = new Date(Date.now() - 40 * 24 * 60 * 60 * 1000)
  home.stores.notes.softDelete('old', fortyDaysAgo.toISOString())
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  home.remove()
})

async function startWith(settingsFile: string): Promise<Feature> {
  writeFileSync(path.join(home.folder, 'settings.json'), settingsFile)
  const settings = new SettingsStore({ folder: home.folder, platform: 'linux', locale: () => 'en' })
  const files = { ...home.recordings, ...noteAttachmentFiles(home.folder), removeNoteAttachmentsDir }
  const trash = trashFeature(home.stores, settings, files)
  trash.start?.()
  await expect.poll(() => log.mock.calls.join()).toContain('[trash]')
  return trash
}

test('a start deletes trash that is older than the user wants to keep it', async () => {
  await startWith('{"trashRetentionDays":30}')
  expect(home.stores.notes.countDeleted()).toBe(0)
  expect(home.files()).toEqual([])
  expect(removeNoteAttachmentsDir).toHaveBeenCalledWith('old')
})

const DAY_MS = 24 * 60 * 60 * 1000
const today = Date.now()
const startOnDay = (day: number) => {
  log.mockClear()
  vi.useFakeTimers({ toFake: ['Date'], now: today + day * DAY_MS })
  return startWith('{"trashRetentionDays":30}')
}

test('on a computer that only sleeps, old trash is deleted when it wakes up', async () => {
  const broadcastSnapshot = vi.fn(async () => null)
  initHost({ broadcastSnapshot } as unknown as Host)
  const { woke } = await startOnDay(0)
  home.addNote('deleted now')
  home.stores.notes.softDelete('deleted now')
  for (const [day, count] of [
    [15, 1],
    [29, 1],
    [31, 0],
  ] as const) {
    vi.setSystemTime(today + day * DAY_MS)
    await woke?.()
    expect(home.stores.notes.countDeleted()).toBe(count)
  }
  expect(broadcastSnapshot).toHaveBeenCalled()
})

test('when the application starts only once a year, trash is deleted by the second start after its deletion', async () => {
  await startOnDay(0)
  home.addNote('deleted now')
  home.stores.notes.softDelete('deleted now')
  await startOnDay(365)
  expect(home.stores.notes.countDeleted()).toBe(1)
  await startOnDay(730)
  expect(home.stores.notes.countDeleted()).toBe(0)
})

test('trash from a time when the clock was a year behind is kept for its full time after the clock is right again', async () => {
  await startOnDay(0)
  await startOnDay(-365)
  home.addNote('deleted now')
  home.stores.notes.softDelete('deleted now')
  await startOnDay(1)
  await startOnDay(15)
  await startOnDay(30)
  expect(home.stores.notes.countDeleted()).toBe(1)
  await startOnDay(32)
  expect(home.stores.notes.countDeleted()).toBe(0)
})

test('a start with damaged settings keeps all trash, since the user may want to keep it for a year', async () => {
  await startWith('{"trashRetentionDays":365')
  expect(home.stores.notes.countDeleted()).toBe(1)
  expect(home.files()).toHaveLength(1)
})

test('files of earlier versions that contain deleted texts are deleted, too', async () => {
  const unfinished = 'dictation-under-way.json.71.6b0c1f5e-3f0a-4f7e-9d55-0a8e5f1c2b3d.tmp'
  const imported = 'notes.json.migrated-2026-01-01T00-00-00-000Z.bak'
  const conversations = path.join(home.folder, 'home-agent/conversations')
  mkdirSync(conversations, { recursive: true })
  for (const name of [unfinished, imported]) writeFileSync(path.join(home.folder, name), 'words')
  writeFileSync(path.join(conversations, unfinished), 'words')
  await startWith('{"trashRetentionDays":30}')
  await expect.poll(() => readdirSync(home.folder)).not.toContain(unfinished)
  await expect.poll(() => readdirSync(conversations)).toEqual([])
  expect(readdirSync(home.folder)).toContain(imported)

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 31 * 24 * 60 * 60 * 1000)
  await removeFormerFiles(home.folder, async () => null)
  expect(readdirSync(home.folder)).toContain(imported)
  await removeFormerFiles(home.folder, async () => 30)
  expect(readdirSync(home.folder)).not.toContain(imported)
})
