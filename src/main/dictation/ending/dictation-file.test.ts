import { readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelSession, startSession, stopSession } from '../../base/host'
import { mainState } from '../../base/state'
import { FakeDictation } from '../testing/fake-dictation'

let dictation: FakeDictation
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  vi.spyOn(console, 'info').mockReturnValue()
  dictation = new FakeDictation()
  dictation.settings.recordingSoundEnabled = false
  dictation.start()
  await startSession()
  dictation.becomeReady()
})
afterEach(async () => {
  vi.useRealTimers()
  await dictation.remove()
  vi.restoreAllMocks()
})

const stored = async () => readFile(path.join(dictation.folder, 'dictation-under-way.json'), 'utf8')

/** Simulates the next start of the application after a crash. */
async function startAgain(): Promise<void> {
  dictation = new FakeDictation(dictation.folder)
  dictation.start()
}

test('a dictation that a crash of the application interrupted is in the history after the next start', async () => {
  dictation.hear('so we meet')
  vi.advanceTimersByTime(2_000)
  await vi.waitFor(async () => expect(await stored()).toContain('so we meet'))

  await startAgain()
  await dictation.feature.beforeWindows?.(dictation.settings)
  const { history } = dictation.collaborators
  expect(history.append).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      sessionId: 'session-1',
      state: 'error',
      rawText: 'so we meet',
      hasAudio: true,
    }),
  )
  expect(await stored()).toBe('[]')
})

test('the file of an older version, which holds a single dictation, is read as well', async () => {
  await vi.waitFor(async () => expect(await stored()).toContain('session-1'))
  await startAgain()
  const [left] = JSON.parse(await stored())
  await writeFile(path.join(dictation.folder, 'dictation-under-way.json'), JSON.stringify(left))
  await dictation.feature.beforeWindows?.(dictation.settings)
  expect(dictation.collaborators.history.append).toHaveBeenCalledOnce()
})

test('after a crash, a text that a feature had not used yet is in the history', async () => {
  const take = () => new Promise<never>(() => {})
  dictation.start({}, [{ name: 'search', textDestination: { action: 'dealer', take } }])
  mainState.activeSession = { ...mainState.activeSession!, action: 'dealer' }
  dictation.program.answers['/sessions/session-1/stop'] = () => {
    dictation.runtime.emit('ws-close', { sessionId: 'session-1', code: 1000, reason: '' } as never)
    return { sessionId: 'session-1', rawText: 'why is the sky blue', finalText: '' }
  }
  await stopSession('click')
  expect(mainState.activeSession).toBeNull()
  await vi.waitFor(async () => expect(await stored()).toContain('why is the sky blue'))

  await startAgain()
  await dictation.feature.beforeWindows?.(dictation.settings)
  expect(dictation.collaborators.history.append).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ sessionId: 'session-1', rawText: 'why is the sky blue.', action: 'dealer' }),
  )
})

test('a dictation that was cancelled or is already in the history is not added at the next start', async () => {
  await vi.waitFor(async () => expect(await stored()).toContain('session-1'))
  await startAgain()
  dictation.collaborators.history.storedIds = () => ['session-1']
  await dictation.feature.beforeWindows?.(dictation.settings)
  expect(dictation.collaborators.history.append).not.toHaveBeenCalled()

  await startSession()
  await vi.waitFor(async () => expect(await stored()).toContain('session-1'))
  await cancelSession()
  await vi.waitFor(async () => expect(await stored()).toBe('[]'))
})
