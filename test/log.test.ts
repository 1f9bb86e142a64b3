import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

const fileOf = (name: string) => path.join(user.application.userData, name)
const logTells = (failure: RegExp) =>
  waitUntil(`the log tells of ${failure}`, () =>
    failure.test(readFileSync(fileOf('logs/runtime.log'), 'utf8')),
  )

test('the log tells what went wrong and where, but contains nothing that was said or written', async () => {
  await user.beginToSpeak('we meet at three')
  await user.finish()
  await user.editor.waitForText('We meet at three.')
  await user.page.evaluate(() => void Promise.reject(new TypeError('we meet at three')))
  await logTells(/! \[nuv] main page TypeError/)
  await user.application.quit()

  writeFileSync(fileOf('settings.json'), '{"hotkey": "we meet at three')
  writeFileSync(fileOf('phone-mic/devices.json'), '{"name": "we meet at three')
  writeFileSync(fileOf('nuv.db'), 'we meet at three')
  await user.startAgain()
  await logTells(/! \[nuv] the settings could not be read/)
  await logTells(/! \[nuv]\[db] recovered a damaged database/)
  await logTells(/! .* damaged — quarantined to .broken and reset/)
  await user.editor.focus()
  await user.backend.close()
  await user.desktop.press('ctrl+shift+space')
  await logTells(/! .*ECONNREFUSED \(.* src\/main\/\S+\.ts/)

  expect(readFileSync(fileOf('logs/runtime.log'), 'utf8')).not.toMatch(/three/i)
  const mail = await user.page.evaluate(() => nuv.getRecentFailures())
  expect(mail.join('\n')).toContain('the settings could not be read')
})
