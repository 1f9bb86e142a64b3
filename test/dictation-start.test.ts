import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { speakInTones, TONE_SAMPLE_RATE } from '../platform/speech/tones'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

const DICTATION_KEY = 'ctrl+shift+space'
const SPEECH_SESSIONS = '/v1/realtime/session'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
  // From here on no speech session stands ready.
  await user.backend.fail({ path: SPEECH_SESSIONS, status: 503, times: 1_000 })
  await user.beginToSpeak('with the one that stood ready')
  await user.finish()
})
beforeEach(async () => {
  await user.backend.reset()
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
})
afterAll(() => user.leave())

const sessionState = async () => (await user.snapshot()).activeSession?.state
const say = (text: string) =>
  user.desktop.sound.speak({ samples: speakInTones(text), sampleRate: TONE_SAMPLE_RATE })

test('a back end that takes its time costs no word, even when the user is done before it listens', async () => {
  await user.backend.fail({ path: SPEECH_SESSIONS, delayMs: 4_000, times: 1_000 })
  await user.desktop.press(DICTATION_KEY)
  await waitUntil('the microphone is open', async () => (await sessionState()) === 'starting')
  await say('we meet at three')
  await user.desktop.press(DICTATION_KEY)
  await user.editor.waitForText('We meet at three.')
})

test('what was said to a back end that is down can be heard in the history', async () => {
  await user.backend.fail({ path: SPEECH_SESSIONS, delayMs: 3_000, status: 503, times: 1_000 })
  await user.desktop.press(DICTATION_KEY)
  await waitUntil('the microphone is open', async () => (await sessionState()) === 'starting')
  await say('nobody listens')
  expect(await user.notice('error')).toMatchObject({ category: expect.any(String) })
  await waitUntil('the history has it', async () => {
    const [entry] = (await user.snapshot()).history
    return entry?.state === 'error' && entry.hasAudio
  })
  expect(await sessionState()).toBeUndefined()
})
