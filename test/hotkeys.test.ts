import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

test('holding the dictation key shows a hint and starts no dictation', async () => {
  const { desktop } = user
  const keys = ['ctrl', 'shift', 'space']
  for (const key of keys) await desktop.holdKey(key)
  const notice = await user.notice('info')
  for (const key of keys) await desktop.releaseKey(key)
  expect(notice).toMatchObject({ message: expect.stringContaining('Ctrl+Shift+Space') })
  expect((await user.snapshot()).activeSession).toBeNull()
})

test('the left arrow key saves a dictation as a note, and works in the editor again afterwards', async () => {
  const { desktop, editor } = user
  await editor.type('ac')
  await dictateNote('buy milk')
  expect((await user.snapshot()).notes[0]).toMatchObject({ rawText: 'buy milk.', hasAudio: true })
  await desktop.press('Left')
  await desktop.type('b')
  await editor.waitForText('abc')
})

test('no dictation has to wait for a speech session: one is ready, or an open channel serves all dictations', async () => {
  const { backend } = user
  const sessionsFail = (times: number) => backend.fail({ path: '/v1/realtime/session', status: 503, times })
  await nextSpeechSessionIs('server-ready')
  await backend.set({ offersChannel: true })
  await sessionsFail(1)
  await dictateNote('ready before')
  await nextSpeechSessionIs(null)
  await sessionsFail(1_000)
  await dictateNote('over the channel')
  const texts = (await user.snapshot()).notes.map(({ rawText }) => rawText)
  expect(texts.slice(0, 2)).toEqual(['over the channel.', 'ready before.'])
})

test('text can be inserted even when its paste key is a hotkey of the application', async () => {
  await user.page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, hotkeySecondary: 'CommandOrControl+V' }, settings)
  })
  const editor = await user.desktop.openEditor()
  await user.beginToSpeak('we meet at three', 'ctrl+v')
  await user.finish('ctrl+v')
  await editor.waitForText('We meet at three.')
})

async function dictateNote(text: string): Promise<void> {
  await user.beginToSpeak(text)
  await user.finish('Left')
}

/**
 * Waits until the speech session for the next dictation is ready or, with `null`, until there is none, since
 * the persistent speech channel replaces it.
 */
async function nextSpeechSessionIs(phase: 'server-ready' | null): Promise<void> {
  await waitUntil(`the next speech session is ${phase}`, async () => {
    const { warmSession } = await user.snapshot()
    return warmSession.warmPhase === phase
  })
}
