import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type DemoWorkspace, setDemoWorkspace } from '../base/demo-state'
import { type Host, initHost } from '../base/host'
import { createMainProcessState, mainState } from '../base/state'
import { sampleSession } from '../base/testing/sample-snapshot'
import { createStores } from '../database'
import { createRecordingsModule, type RecordingsModule } from './module'
import { temporaryRecordings } from './testing/temporary-recordings'

let home: ReturnType<typeof temporaryRecordings>
let recordings: RecordingsModule
const broadcastSnapshot = vi.fn()

beforeEach(() => {
  home = temporaryRecordings()
  recordings = home.recordings
  broadcastSnapshot.mockClear()
  initHost({ broadcastSnapshot } as unknown as Host)
})
afterEach(() => {
  Object.assign(mainState, createMainProcessState())
  setDemoWorkspace(null)
  vi.restoreAllMocks()
  home.remove()
})

const enterDemoMode = () => setDemoWorkspace({ locale: 'en' } as unknown as DemoWorkspace)
const beActive = (sessionId: string) => {
  mainState.activeSession = sampleSession({ sessionId })
}

describe('the files of a session', () => {
  test('are moved to the trash and back one at a time, but deleted together', () => {
    for (const file of ['a.wav', 'a.ogg', '.trash/a.wav']) home.write(`recordings/${file}`)
    expect(recordings.getRecordingPath('a')).toMatch(/a\.ogg$/)
    expect(recordings.softDeleteHistoryRecordingFile('a')).toBe(true)
    expect(home.files()).toEqual(['recordings/.trash/a.ogg', 'recordings/.trash/a.wav', 'recordings/a.wav'])
    expect(recordings.restoreHistoryRecordingFile('a')).toBe(true)
    expect(home.files()).toEqual(['recordings/.trash/a.wav', 'recordings/a.ogg', 'recordings/a.wav'])
    expect(recordings.permanentDeleteHistoryRecordingFile('a')).toBe(true)
    expect(home.files()).toEqual([])
    expect(recordings.permanentDeleteHistoryRecordingFile('a')).toBe(false)
    expect(recordings.restoreHistoryRecordingFile('a')).toBe(false)
  })

  test('follow a dictation that becomes a note, and return if the note cannot be saved', () => {
    home.write('recordings/a.wav')
    expect(recordings.promoteRecordingToNote('a')).toBe(true)
    expect(home.files()).toEqual(['note-recordings/a.wav'])
    expect(recordings.hasRecording('a')).toBe(false)
    expect(recordings.rollbackPromotedNoteRecording('a')).toBe(true)
    expect(home.files()).toEqual(['recordings/a.wav'])
    expect(recordings.promoteRecordingToNote('missing')).toBe(false)
  })

  test.each(['../outside', '..\\outside', '/outside'])('with id %s stay inside the folder', sessionId => {
    home.write('outside.wav')
    home.write('recordings/..outside.wav')
    home.write('recordings/outside.wav')
    expect(recordings.permanentDeleteHistoryRecordingFile(sessionId)).toBe(true)
    expect(recordings.permanentDeleteHistoryRecordingFile(sessionId)).toBe(false)
    expect(home.files()).toHaveLength(1)
  })

  test('do not change in demo mode', async () => {
    home.limit.megabytes = 1
    home.write('recordings/a.wav', { megabytes: 5 })
    enterDemoMode()
    expect(recordings.deleteRecordingFile('a')).toBe(false)
    expect(recordings.promoteRecordingToNote('a')).toBe(false)
    expect(await recordings.cleanupOrphanRecordings()).toBe(0)
    expect(await recordings.getStorageInfo()).toMatchObject({ fileCount: 0, diskTotal: 0 })
    await recordings.enforceStorageLimit('a')
    expect(home.files()).toEqual(['recordings/a.wav'])
  })
})

describe('the storage limit', () => {
  beforeEach(() => {
    home.limit.megabytes = 100
    home.addHistoryEntry('oldest')
    home.addHistoryEntry('newest')
    home.addNote('older')
    home.write('recordings/active.wav', { megabytes: 20, hoursOld: 9 })
    home.write('recordings/oldest.wav', { megabytes: 20, hoursOld: 8 })
    home.write('note-recordings/older.ogg', { megabytes: 30, hoursOld: 7 })
    home.write('recordings/newest.wav', { megabytes: 50, hoursOld: 6 })
    home.write('recordings/.trash/trashed.wav', { megabytes: 500, hoursOld: 10 })
    beActive('active')
  })

  test('deletes the oldest recordings until some space is free, and their entries no longer offer them', async () => {
    await recordings.enforceStorageLimit('newest')
    expect(home.files()).toEqual([
      'recordings/.trash/trashed.wav',
      'recordings/active.wav',
      'recordings/newest.wav',
    ])
    expect(home.hasAudio()).toMatchObject({ oldest: false, older: false, newest: true })
    expect(broadcastSnapshot).toHaveBeenCalledOnce()
  })

  test.each([0, -1, null, 200])('of %s MB deletes nothing', async megabytes => {
    vi.spyOn(console, 'warn').mockReturnValue()
    home.limit.megabytes = megabytes
    await recordings.enforceStorageLimit()
    expect(home.files()).toHaveLength(5)
  })

  test('counts the recordings of later dictations, even of those that end during a run', async () => {
    home.limit.megabytes = 150
    await recordings.enforceStorageLimit('newest')
    expect(home.files()).toHaveLength(5)

    const running = recordings.enforceStorageLimit('newest')
    home.write('recordings/first.wav', { megabytes: 20, hoursOld: 2 })
    home.write('recordings/second.wav', { megabytes: 20 })
    await Promise.all([
      running,
      recordings.enforceStorageLimit('first'),
      recordings.enforceStorageLimit('second'),
    ])
    expect(home.files()).toEqual([
      'recordings/.trash/trashed.wav',
      'recordings/active.wav',
      'recordings/first.wav',
      'recordings/newest.wav',
      'recordings/second.wav',
    ])
  })

  test('deletes nothing more once demo mode has begun', async () => {
    vi.spyOn(home.stores.history, 'updateAudioFlag').mockImplementation(enterDemoMode)
    await recordings.enforceStorageLimit('newest')
    expect(home.files()).toHaveLength(4)
  })
})

describe('recordings without an owner', () => {
  beforeEach(() => {
    home.addHistoryEntry('entry')
    home.addNote('note')
    for (const file of ['recordings/entry.wav', 'note-recordings/note.ogg', 'recordings/active.wav'])
      home.write(file)
    home.write('recordings/lost.wav', { megabytes: 3 })
    home.write('recordings/crashed.pcm16.tmp', { hoursOld: 25 })
    home.write('recordings/recent.ogg.tmp', { hoursOld: 23 })
    home.write('recordings/active.pcm16.tmp', { hoursOld: 25 })
    beActive('active')
  })

  test('are counted separately, and deleted together with temporary files that a crash left behind', async () => {
    const info = await recordings.getStorageInfo()
    const MB = 1024 * 1024
    expect(info).toMatchObject({ totalBytes: 6 * MB, fileCount: 4, orphanCount: 1, orphanBytes: 3 * MB })
    expect(info.diskUsed).toBeGreaterThan(0)
    expect(info.diskTotal).toBeGreaterThanOrEqual(info.diskUsed)

    expect(await recordings.cleanupOrphanRecordings()).toBe(2)
    expect(home.files()).toEqual([
      'recordings/active.pcm16.tmp',
      'recordings/active.wav',
      'recordings/entry.wav',
      'recordings/recent.ogg.tmp',
      'note-recordings/note.ogg',
    ])
  })

  test('do not include those of an unreadable entry or of a note in the trash', async () => {
    const db = home.stores.database.openDatabase()
    db.exec("UPDATE history SET payload_json = '{}' WHERE session_id = 'entry'")
    home.stores.notes.softDelete('note')
    await recordings.cleanupOrphanRecordings()
    expect(home.files()).toEqual(expect.arrayContaining(['recordings/entry.wav', 'note-recordings/note.ogg']))
  })

  test('are not determined while the database, which may contain their entries, cannot be used', async () => {
    const stores = createStores({
      userDataFolder: home.folder,
      interfaceLanguage: () => 'en',
      forceFiles: true,
    })
    const settings = { readUnlessLost: async () => 0 }
    const withoutDatabase = createRecordingsModule({ userDataFolder: home.folder, stores, settings })
    expect(await withoutDatabase.getStorageInfo()).toMatchObject({ fileCount: 4, orphanCount: 0 })
    await withoutDatabase.cleanupOrphanRecordings()
    expect(home.files()).toContain('recordings/entry.wav')
  })
})
