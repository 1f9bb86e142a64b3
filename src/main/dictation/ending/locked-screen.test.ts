import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startSession } from '../../base/host'
import { mainState } from '../../base/state'
import { FakeDictation } from '../testing/fake-dictation'

let dictation: FakeDictation
beforeEach(() => {
  vi.spyOn(console, 'info').mockReturnValue()
  dictation = new FakeDictation()
  dictation.settings.recordingSoundEnabled = false
  const { history } = dictation.collaborators
  history.storedIds = () => vi.mocked(history.append).mock.calls.map(([{ sessionId }]) => sessionId)
  dictation.start()
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

const setLocked = (isLocked: boolean) => {
  dictation.desktop.power.isScreenLocked = () => isLocked
}

test('after unlocking the screen, the user reads that the interrupted dictation is in the history', async () => {
  await startSession()
  dictation.becomeReady()
  dictation.hear('so we meet')
  setLocked(true)
  await dictation.feature.locked?.()
  expect(mainState.activeSession).toBeNull()
  expect(dictation.collaborators.history.append).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ rawText: 'so we meet', hasAudio: true }),
  )

  // The computer wakes up, but its screen is still locked.
  await dictation.feature.woke?.()
  expect(mainState.hudNotice).toBeNull()
  setLocked(false)
  await dictation.feature.woke?.()
  expect(mainState.hudNotice).toMatchObject({ wordsIn: 'history' })
})

test('locking the screen ends a microphone test, and shows no notice if there was no dictation', async () => {
  const { sessionId } = await dictation.ask('startMicTest', 'default')
  await dictation.feature.locked?.()
  expect(dictation.asked(`/sessions/${sessionId}/cancel`)).toBe(1)
  await dictation.feature.woke?.()
  expect(mainState.hudNotice).toBeNull()
})
