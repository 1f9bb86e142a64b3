import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RequestKey } from '#shared/ipc/contract'
import { type Host, initHost } from '../base/host'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { temporaryRecordings } from '../recordings/testing/temporary-recordings'
import { historyRequests } from './requests'

let home: ReturnType<typeof temporaryRecordings>

beforeEach(() => {
  home = temporaryRecordings()
  installFakeDesktop()
  initHost({ broadcastSnapshot: async () => listed() } as unknown as Host)
  for (const id of ['first', 'second']) {
    home.addHistoryEntry(id)
    home.write(`recordings/${id}.wav`)
  }
})
afterEach(() => home.remove())

const listed = () => ({
  history: home.stores.history.list().map(entry => entry.sessionId),
  notes: home.stores.notes.list().map(note => note.sessionId),
})
function ask(key: RequestKey, argument?: unknown): Promise<unknown> {
  const handler = historyRequests(home.stores, home.recordings)[key]
  return (handler as unknown as (page: null, argument: unknown) => Promise<unknown>)(null, argument)
}

test('an entry and its recording are moved to the trash, restored and permanently deleted together', async () => {
  expect(await ask('deleteHistory', 'first')).toMatchObject({ history: ['second'] })
  expect(home.files()).toContain('recordings/.trash/first.wav')
  expect(await ask('listDeletedHistory')).toMatchObject([{ sessionId: 'first' }])
  await ask('restoreHistory', 'first')
  expect(home.hasAudio()).toMatchObject({ first: true })
  expect(home.files()).toContain('recordings/first.wav')
  await ask('permanentDeleteHistory', 'first')
  expect(home.files()).toEqual(['recordings/second.wav'])
  await ask('clearHistory')
  expect([home.stores.history.storedIds(), home.files()]).toEqual([[], []])
})

test('an entry that becomes a note keeps its recording', async () => {
  expect(await ask('convertToNote', 'first')).toMatchObject({
    history: ['second'],
    notes: ['first'],
  })
  expect(home.files()).toEqual(['recordings/second.wav', 'note-recordings/first.wav'])
  await expect(ask('convertToNote', 'first')).rejects.toThrow('Entry not found')
})

test('an entry that can’t become a note stays unchanged', async () => {
  vi.spyOn(home.stores.notes, 'append').mockImplementationOnce(() => {
    throw new Error('database or disk is full')
  })
  await expect(ask('convertToNote', 'first')).rejects.toThrow('full')
  expect(home.stores.history.storedIds()).toContain('first')
  expect(home.files()).toContain('recordings/first.wav')
})

test('converting an entry again keeps the text of a note that was edited since the first attempt', async () => {
  home.addNote('first')
  home.stores.notes.updateText('first', 'written since')
  await ask('convertToNote', 'first')
  expect(home.stores.notes.findById('first')).toMatchObject({ finalText: 'written since' })
})
