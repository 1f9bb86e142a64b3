// For tests: recordings in a temporary folder, with real stores.
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { insertTargetStateSchema } from '#shared/dictation/records'
import { historyEntrySchema } from '#shared/history/records'
import { noteEntrySchema } from '#shared/notes/records'
import { createStores, type DatabaseStores } from '../../database'
import { createRecordingsModule } from '../module'

const CREATED = '2026-01-02T03:04:05.678Z'

export function temporaryRecordings() {
  const folder = mkdtempSync(path.join(tmpdir(), 'recordings-'))
  const stores = createStores({
    userDataFolder: folder,
    interfaceLanguage: () => 'en',
    logger: { ...console, info() {} },
  }) as DatabaseStores
  const limit = { megabytes: 0 as number | null }
  const settings = { readUnlessLost: async () => limit.megabytes }
  const recordings = createRecordingsModule({ userDataFolder: folder, stores, settings })

  return {
    folder,
    stores,
    limit,
    recordings,

    /** Creates a file of the given size and age. It has no content, so it uses no space on the disk. */
    write(file: string, { megabytes = 1, hoursOld = 1 } = {}): void {
      const target = path.join(folder, file)
      mkdirSync(path.dirname(target), { recursive: true })
      writeFileSync(target, '')
      truncateSync(target, megabytes * 1024 * 1024)
      const time = Date.now() / 1000 - hoursOld * 60 * 60
      utimesSync(target, time, time)
    },
    /** All files below the folder of recordings and that of notes. */
    files: () =>
      ['recordings', 'note-recordings'].flatMap(name =>
        existsSync(path.join(folder, name))
          ? readdirSync(path.join(folder, name), { recursive: true, withFileTypes: true })
              .filter(entry => entry.isFile())
              .map(entry => path.relative(folder, path.join(entry.parentPath, entry.name)))
              .sort()
          : [],
      ),
    addHistoryEntry: (sessionId: string) =>
      stores.history.append(
        historyEntrySchema.parse({
          sessionId,
          createdAt: CREATED,
          target: insertTargetStateSchema.parse({}),
          outputMode: 'structure',
          rawText: '',
          finalText: '',
          state: 'done',
          model: 'online-asr',
          hasAudio: true,
        }),
      ),
    addNote: (sessionId: string) =>
      stores.notes.append(
        noteEntrySchema.parse({ sessionId, createdAt: CREATED, rawText: '', finalText: '', hasAudio: true }),
      ),
    hasAudio: () =>
      Object.fromEntries(
        [...stores.history.list(), ...stores.notes.list()].map(entry => [entry.sessionId, entry.hasAudio]),
      ),
    remove(): void {
      stores.database.closeDatabase()
      rmSync(folder, { recursive: true })
    },
  }
}
