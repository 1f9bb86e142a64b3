import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD, startTestBackend, TestUser } from '../platform/backend/testing/test-user'
import { speakInTones, TONE_SAMPLE_RATE } from '../platform/speech/tones'
import { RunningApplication } from './support/application'
import type { TextEditor } from './support/text-editor'
import { VirtualDesktop } from './support/virtual-desktop'
import { waitUntil } from './support/wait-until'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let desktop: VirtualDesktop
let application: RunningApplication
let page: Awaited<ReturnType<RunningApplication['page']>>
let editor: TextEditor

beforeAll(async () => {
  backend = await startTestBackend()
  const credentials = { email: 'ada@example.com', password: PASSWORD }
  await TestUser.register(backend, credentials.email, 'phone')
  desktop = await VirtualDesktop.start()
  application = await RunningApplication.start(desktop, {
    environment: { NUV_BACKEND_PORT: String(backend.port) },
  })
  page = await application.page()
  await page.evaluate(request => nuv.authLogin(request), credentials)
  await speechSessionIs('server-ready')
  editor = await desktop.openEditor()
})
afterAll(async () => {
  await application.quit()
  await desktop.stop()
  await backend.close()
})

const snapshot = () => page.evaluate(() => nuv.getSnapshot())

async function speechSessionIs(phase: 'server-ready' | null): Promise<void> {
  await waitUntil(`the next speech session is ${phase}`, async () => {
    const { warmSession, activeSession } = await snapshot()
    return !activeSession && warmSession.warmPhase === phase
  })
}

/** The last key says what becomes of the text. */
async function dictate(text: string, lastKey = 'ctrl+shift+space'): Promise<void> {
  await editor.focus()
  await desktop.press('ctrl+shift+space')
  await waitUntil('it records', async () => (await snapshot()).activeSession?.state === 'recording')
  await desktop.sound.speak({ samples: speakInTones(text), sampleRate: TONE_SAMPLE_RATE })
  await desktop.press(lastKey)
  await waitUntil('it is over', async () => !(await snapshot()).activeSession)
}

test('a key that is held only explains itself', async () => {
  const keys = ['ctrl', 'shift', 'space']
  for (const key of keys) await desktop.holdKey(key)
  const notice = await waitUntil('there is a hint', async () => (await snapshot()).hudNotice)
  for (const key of keys) await desktop.releaseKey(key)
  expect(notice).toMatchObject({ kind: 'info', message: expect.stringContaining('Ctrl+Shift+Space') })
  expect(await snapshot()).toMatchObject({ activeSession: null, partialText: null })
})

test('an arrow sends the dictation into a note, and afterwards belongs to the editor again', async () => {
  await editor.type('ac')
  await dictate('buy milk', 'Left')
  expect((await snapshot()).notes[0]).toMatchObject({ rawText: 'buy milk.', hasAudio: true })
  await desktop.press('Left')
  await desktop.type('b')
  await editor.waitForText('abc')
})

test('a dictation makes no speech session: one stands ready, or a channel stays open for all', async () => {
  const sessionsFail = (times: number) => backend.fail({ path: '/v1/realtime/session', status: 503, times })
  await speechSessionIs('server-ready')
  await backend.set({ offersChannel: true })
  await sessionsFail(1)
  await dictate('ready before', 'Left')
  await speechSessionIs(null)
  await sessionsFail(1_000)
  await dictate('over the channel', 'Left')
  const texts = (await snapshot()).notes.map(({ rawText }) => rawText)
  expect(texts.slice(0, 2)).toEqual(['over the channel.', 'ready before.'])
})
