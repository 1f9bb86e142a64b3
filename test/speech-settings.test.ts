import { afterAll, beforeAll, expect, test } from 'vitest'
import { speakInTones, TONE_SAMPLE_RATE } from '../platform/speech/tones'
import { DictatingUser } from './support/dictating-user'
import { startModelServer } from './support/model-server'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
  await click('Settings')
  await openTab('Speech recognition')
})
afterAll(() => user.leave())

const click = (name: string) => user.page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
const openTab = (name: string) => user.page.locator(`::-p-aria([name="${name}"][role="tab"])`).click()

async function choose(select: string, option: string) {
  await user.page.locator(`::-p-aria([name="${select}"][role="combobox"])`).click()
  await user.page.locator(`::-p-aria([name="${option}"][role="option"])`).click()
}
const chosen = (select: string) =>
  user.page.$eval(`[aria-label="${select}"] .nuv-select__value`, value => value.textContent)

/** Number of programs that record from a microphone. */
const listeners = async () =>
  (await user.desktop.run('pactl', 'list', 'short', 'source-outputs')).split('\n').length

/** Height of the tallest bar in the meter. */
const loudness = () =>
  user.page.$$eval('.mic-meter rect', bars => Math.max(0, ...bars.map(bar => bar.height.baseVal.value)))

test('the microphone test shows what the microphone hears, and ends when the user leaves the tab', async () => {
  const before = await listeners()
  await click('Test microphone')
  await expect.poll(loudness).toBe(3)
  expect(await listeners()).toBe(before + 1)
  const speech = { samples: speakInTones('one two three'), sampleRate: TONE_SAMPLE_RATE }
  await Promise.all([user.desktop.sound.speak(speech), expect.poll(loudness).toBeGreaterThan(20)])

  await openTab('General')
  await expect.poll(listeners).toBe(before)
  await openTab('Speech recognition')
  await user.page.locator('::-p-text(Highest peak)').wait()
})

test('changed speech settings apply to the next dictation', async () => {
  await user.page.locator('::-p-text(No punctuation)').click()
  await choose('Translation language', 'French')
  await expect
    .poll(async () => (await user.snapshot()).settings)
    .toMatchObject({ punctuationMode: 'none', translationTargetLanguage: 'fr' })
  await user.editor.focus()
  await user.beginToSpeak('we meet at three')
  await user.finish()
  await user.editor.waitForText('We meet at three')
  await user.desktop.press('ctrl+a', 'Delete')
  const model = await startModelServer()
  model.reply = ({ messages }) => ({ text: /French/.test(messages[0]!.content) ? 'À bientôt.' : 'See you.' })
  await user.backend.set({ modelServers: [{ url: model.url }] })
  await user.beginToSpeak('see you there')
  await user.finish('Up')
  await user.editor.waitForText('À bientôt')
  await model.close()
})

test('in applications that the user has picked, dictations are sent at once, or hotkeys are off', async () => {
  const [silent, sending] = await user.page.$$('.app-picker input')
  const pickEditor = async (field: typeof silent) => {
    await field!.click()
    await user.page.locator('[role=listbox] [role=option]').wait()
    await field!.type('mousepad')
    await field!.press('Enter')
    await field!.press('Enter')
    await user.page.locator('.app-row ::-p-text(Mousepad)').wait()
  }
  await pickEditor(sending)
  await user.page.locator('::-p-aria([name="Enable auto-send"])').click()
  await expect.poll(async () => (await user.snapshot()).settings.autoSend.enabled).toBe(true)
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
  await user.beginToSpeak('we meet at three')
  await user.finish()
  await user.editor.waitForText('We meet at three\n')
  await user.page.locator('::-p-aria([name="Enable auto-send"])').click()

  await pickEditor(silent)
  await expect.poll(async () => (await user.snapshot()).settings.silentMode.apps).toHaveLength(1)
  await user.editor.focus()
  await user.desktop.press('ctrl+shift+space')
  await user.page.locator('.app-list ::-p-aria(Delete)').click()
  await expect.poll(async () => (await user.snapshot()).settings.silentMode.apps).toHaveLength(0)
  await user.editor.focus()
  // If the application had reacted to the earlier key press, this one would end that dictation.
  await user.beginToSpeak('see you there')
  await user.finish()
})

test('when the chosen microphone is unplugged, the system’s default takes its place', async () => {
  const headset = await user.desktop.run(
    ...['pactl', 'load-module', 'module-remap-source', 'source_name=headset', 'master=mouth.monitor'],
    'source_properties=device.description=Headset',
  )
  await choose('Input device', 'Headset')
  await click('Test microphone')
  await expect.poll(loudness).toBe(3)
  await click('Stop test')
  // Dictates once, so that the speech session for the next dictation is prepared with the headset.
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
  await user.beginToSpeak('with the headset')
  await user.finish()
  await expect.poll(async () => (await user.snapshot()).warmSession.warmState).toBe('ready')
  await user.desktop.run('pactl', 'unload-module', headset)
  await expect.poll(() => chosen('Input device')).toBe('System default')
  await user.beginToSpeak('without it')
  await user.finish()
  await user.editor.waitForText('With the headset Without it')
  await click('Test microphone')
  await expect.poll(loudness).toBe(3)
  await click('Stop test')
})
