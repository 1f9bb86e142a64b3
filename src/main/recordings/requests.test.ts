import { readdirSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { RequestKey } from '#shared/ipc/contract'
import { type Host, initHost } from '../base/host'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { recordingRequests } from './requests'
import { temporaryRecordings } from './testing/temporary-recordings'

let home: ReturnType<typeof temporaryRecordings>
let desktop: FakeDesktop

beforeEach(() => {
  home = temporaryRecordings()
  desktop = installFakeDesktop()
  initHost({ broadcastSnapshot: async () => home.hasAudio() } as unknown as Host)
  for (const id of ['first', 'second']) {
    home.addHistoryEntry(id)
    home.write(`recordings/${id}.wav`)
  }
  home.addNote('note')
  home.write('note-recordings/note.ogg')
})
afterEach(() => home.remove())

function ask(key: RequestKey, argument?: unknown): Promise<unknown> {
  const handler = recordingRequests(home.recordings, home.stores, desktop.dialogs)[key]
  return (handler as unknown as (page: null, argument: unknown) => Promise<unknown>)(null, argument)
}

test('deleting one or all recordings of the history keeps those of the notes', async () => {
  expect(await ask('deleteRecording', 'first')).toMatchObject({ first: false, second: true, note: true })
  expect(home.files()).toEqual(['recordings/second.wav', 'note-recordings/note.ogg'])
  home.write('recordings/lost.wav')
  expect(await ask('cleanupAllRecordings')).toMatchObject({ second: false, note: true })
  expect(home.files()).toEqual(['note-recordings/note.ogg'])
})

test('the recording of a note can be restored from the trash', async () => {
  expect(await ask('deleteNoteRecording', 'note')).toMatchObject({ note: false })
  expect(home.stores.notes.findById('note')).toHaveProperty('recordingDeletedAt')
  expect(home.files()).toContain('note-recordings/.trash/note.ogg')
  expect(await ask('restoreNoteRecording', 'note')).toMatchObject({ note: true })
  expect(home.stores.notes.findById('note')).not.toHaveProperty('recordingDeletedAt')
  expect(home.files()).toContain('note-recordings/note.ogg')
})

test('exported recordings are named by their time, those without an entry by their id', async () => {
  expect(await ask('exportRecordings', ['first'])).toEqual({ exported: 0 })
  const target = path.join(home.folder, 'export')
  home.write('export/other.txt')
  home.write('recordings/..lost.ogg')
  desktop.answers.open = [target]
  expect(await ask('exportRecordings', ['first', 'missing', '../lost'])).toEqual({ exported: 2 })
  expect(await ask('exportNoteRecordings', ['note'])).toEqual({ exported: 1 })
  expect(readdirSync(target).sort()).toEqual([
    'nuv-..lost.ogg',
    'nuv-2026-01-02T03-04-05-678Z.wav',
    'nuv-note-2026-01-02T03-04-05-678Z.ogg',
    'other.txt',
  ])
})

test('when one recording cannot be exported, the others still are, and the request fails', async () => {
  const target = path.join(home.folder, 'export')
  home.write('export/nuv-2026-01-02T03-04-05-678Z.wav/in-the-way')
  home.write('recordings/lost.wav')
  desktop.answers.open = [target]
  await expect(ask('exportRecordings', ['first', 'lost'])).rejects.toThrow()
  expect(readdirSync(target)).toContain('nuv-lost.wav')
})
