import { existsSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleSession } from '../base/testing/sample-snapshot'
import { FakeDictation } from './testing/fake-dictation'

let dictation: FakeDictation
beforeEach(() => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
  dictation.start()
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

test('the dictation button of a text field in a page stops no dictation that is for another place', async () => {
  mainState.activeSession = sampleSession()
  expect(await dictation.ask('toggleAppInputSession')).toBeNull()
  expect(mainState.activeSession).toMatchObject({ state: 'recording' })
  mainState.activeSession = null
  const starting = dictation.ask('toggleAppInputSession')
  expect(await dictation.ask('toggleAppInputSession')).toBeNull()
  expect(await starting).toMatchObject({ action: 'composer', stopQueued: true })
})

test('text selected in the note editor can be edited by voice, but not while another dictation runs', async () => {
  const edit = { selectedText: 'teh', noteId: 'n', from: 1, to: 4 }
  expect(await dictation.ask('startNoteVoiceEdit', { ...edit, selectedText: ' ' })).toEqual({
    ok: false,
    reason: 'empty-selection',
  })
  expect(await dictation.ask('startNoteVoiceEdit', edit)).toEqual({ ok: true, sessionId: 'session-1' })
  expect(mainState.activeSession).toMatchObject({
    purpose: 'edit-selection',
    selectionSource: 'note-editor',
    noteEditTarget: { noteId: 'n', from: 1, to: 4 },
  })
  expect(await dictation.ask('startNoteVoiceEdit', edit)).toEqual({ ok: false, reason: 'busy' })

  await dictation.ask('cancelNoteVoiceEdit', { sessionId: 'another' })
  expect(mainState.activeSession).not.toBeNull()
  dictation.becomeReady()
  dictation.hear('correct it')
  await dictation.ask('cancelNoteVoiceEdit', { sessionId: 'session-1' })
  expect(mainState.activeSession).toBeNull()
  const { append } = dictation.collaborators.history
  expect(append).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ rawText: 'correct it' }))
})

test('a microphone test keeps no recording, and ends when another test or a dictation starts', async () => {
  const folders = () =>
    dictation.program.asked
      .flatMap(({ body }) => (body as { recordingsDir?: string } | undefined)?.recordingsDir ?? [])
      .map(folder => existsSync(folder))
  dictation.program.answers['/sessions/session-2/levels'] = { levels: [0.5] }
  await dictation.ask('startMicTest', 'headset')
  expect(await dictation.ask('startMicTest', '')).toEqual({ sessionId: 'session-2' })
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
  expect(folders()).toEqual([false, true])
  expect(await dictation.ask('getMicTestLevels', 'session-2')).toEqual([0.5])
  expect(await dictation.ask('getMicTestLevels', 'session-1')).toEqual([])

  await dictation.ask('stopMicTest', 'session-1')
  expect(dictation.asked('/sessions/session-2/cancel')).toBe(0)
  expect(await dictation.ask('startSession')).toMatchObject({ sessionId: 'session-3' })
  expect(dictation.asked('/sessions/session-2/cancel')).toBe(1)
  expect(folders()).toEqual([false, false])
  await expect(dictation.ask('startMicTest', '')).rejects.toThrow('mic_busy')
})

test('a microphone test ends when the main window is hidden', async () => {
  const window = installFakeDesktop().windows.create({ width: 1, height: 1, page: {} })
  mainState.mainWindow = window
  dictation.program.answers['/sessions/session-1/levels'] = { levels: [0.5] }
  await dictation.ask('startMicTest', '')
  expect(await dictation.ask('getMicTestLevels', 'session-1')).toEqual([0.5])
  window.hide()
  expect(await dictation.ask('getMicTestLevels', 'session-1')).toEqual([])
  expect(dictation.asked('/sessions/session-1/cancel')).toBe(1)
})
