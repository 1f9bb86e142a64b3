import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { readPairingLink, SimulatedPhone } from '../platform/phone/simulated-phone'
import { DictatingUser } from './support/dictating-user'
import { waitUntil } from './support/wait-until'

let user: DictatingUser
let phone: SimulatedPhone

beforeAll(async () => {
  user = await DictatingUser.start()
  await usePhone(true)
  await waitUntil('it listens', async () => (await user.snapshot()).phoneMic.listening)
  phone = await SimulatedPhone.pair(await scanCode())
})
beforeEach(async () => {
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
})
afterAll(async () => {
  phone?.vanish()
  await user.leave()
})

function usePhone(enabled: boolean) {
  return user.page.evaluate(async enabled => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, phoneMic: { enabled, inputSource: 'auto' } }, settings)
  }, enabled)
}

async function scanCode() {
  const answer = await user.page.evaluate(() => nuv.phoneMicStartPairing())
  if (!answer.ok) throw new Error(answer.reason)
  return readPairingLink(answer.pairing.url)
}

const isOver = () => waitUntil('it is over', async () => !(await user.snapshot()).activeSession)

test('a scanned phone is shown, and its key lies sealed on the disk', async () => {
  const { phoneMic } = await user.snapshot()
  expect(phoneMic.devices).toMatchObject([{ name: 'Ada’s phone', connected: true, available: true }])
  const stored = await readFile(path.join(user.application.userData, 'phone-mic/devices.json'), 'utf8')
  expect(stored).toContain(phone.pairing.device.deviceId)
  expect(stored).not.toContain(phone.pairing.key)
})

test('start and stop on the phone: the text stands in the editor', async () => {
  phone.start()
  await phone.sees('recording')
  await phone.speak('we meet at three')
  phone.stop()
  await phone.sees('done')
  await user.editor.waitForText('We meet at three.')
})

test('a press that is over before the desktop has begun loses no word', async () => {
  phone.start()
  await phone.speak('be quick')
  phone.stop()
  await user.editor.waitForText('Be quick.')
  await isOver()
})

test('start and stop with the key: the phone records', async () => {
  await user.desktop.press('ctrl+shift+space')
  await waitUntil('it records', async () => (await user.snapshot()).activeSession?.state === 'recording')
  expect((await user.snapshot()).activeSession).toMatchObject({ audioSource: 'phone' })
  await phone.speak('said to the phone')
  await user.finish()
  await user.editor.waitForText('Said to the phone.')
})
