import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { speakInTones, TONE_SAMPLE_RATE } from '../platform/speech/tones'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

const DICTATION_KEY = 'ctrl+shift+space'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
  await answerSpeechSessions({ status: 503 })
  await user.beginToSpeak('with the one that stood ready')
  await user.finish()
})
beforeEach(async () => {
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
})
afterAll(() => user.leave())

/**
 * Makes requests for speech sessions slow, or makes them fail. One fault replaces the other without a gap, so
 * that no session can become ready for the next dictation in between.
 */
const answerSpeechSessions = (fault: { delayMs?: number; status?: number }) =>
  user.backend.reset({ path: '/v1/realtime/session', times: 1_000, ...fault })

const sessionState = async () => (await user.snapshot()).activeSession?.state
const say = (text: string) =>
  user.desktop.sound.speak({ samples: speakInTones(text), sampleRate: TONE_SAMPLE_RATE })

test('while the back end is down, the history still gets the recording of a dictation', async () => {
  await answerSpeechSessions({ delayMs: 3_000, status: 503 })
  await user.desktop.press(DICTATION_KEY)
  await waitUntil('the microphone is open', async () => (await sessionState()) === 'starting')
  // Looks for the error while the user is still speaking, since it may appear and disappear before the end.
  const [notice] = await Promise.all([user.notice('error'), say('nobody listens')])
  expect(notice).toMatchObject({ category: expect.any(String) })
  await waitUntil('the history has it', async () => {
    const [entry] = (await user.snapshot()).history
    return entry?.state === 'error' && entry.hasAudio
  })
  expect(await sessionState()).toBeUndefined()
})

test('a slow back end loses no words, even when the user stops before it listens', async () => {
  await answerSpeechSessions({ delayMs: 4_000 })
  await user.desktop.press(DICTATION_KEY)
  await waitUntil('the microphone is open', async () => (await sessionState()) === 'starting')
  await say('we meet at three')
  await user.desktop.press(DICTATION_KEY)
  await user.editor.waitForText('We meet at three.')
})
