import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD, startTestBackend, TestUser } from '../platform/backend/testing/test-user'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let desktop: VirtualDesktop
beforeAll(async () => {
  backend = await startTestBackend()
  desktop = await VirtualDesktop.start()
})
afterAll(async () => {
  await desktop.stop()
  await backend.close()
})

const start = () =>
  RunningApplication.start(desktop, { environment: { NUV_BACKEND_PORT: String(backend.port) } })

test('a new user passes the safety check, is told the key, stays signed in without a network, and hears of a sign-out elsewhere', async () => {
  const credentials = { email: 'ada@example.com', password: PASSWORD }
  const first = await start()
  const page = await first.page()
  const checked = page.evaluate(() => nuv.requestRecaptchaToken({ action: 'auth_register' }))
  await waitUntil(
    'the check has the focus',
    async () => (await desktop.focusedWindow()).title === 'Safety check',
  )
  await desktop.press('Return')
  const recaptchaToken = await checked.then(answer => ('token' in answer ? answer.token : ''))
  const registered = await page.evaluate(request => nuv.authRegister(request), {
    ...credentials,
    recaptchaToken,
  })
  expect(registered).toMatchObject({ ok: true, status: 'authenticated' })
  await page.locator('kbd::-p-text(Space)').wait()
  await first.quit()
  expect(await readFile(path.join(first.userData, 'auth.json'), 'utf8')).not.toContain('eyJ')

  await backend.fail({ path: '/v1/', cut: true, times: 1_000 })
  const second = await start()
  const again = await second.page()
  const auth = () => again.evaluate(async () => (await nuv.getSnapshot()).auth)
  expect(await auth()).toMatchObject({ status: 'authenticated', profile: { email: credentials.email } })

  await backend.reset()
  const elsewhere = new TestUser(backend, credentials.email, 'phone')
  await elsewhere.enter('login')
  const [here] = (await elsewhere.call('GET', '/v1/me/devices')).body.devices
  const told = again.evaluate(() => new Promise(resolve => nuv.onForcedLogout(resolve)))
  await elsewhere.call('POST', '/v1/me/devices/logout', { device_id: here.device_id })
  expect(await again.evaluate(() => nuv.getDevices())).toMatchObject({ ok: false })
  expect(await told).toBe('device_revoked')
  expect(await auth()).toMatchObject({ status: 'unauthenticated' })
  expect(await again.evaluate(request => nuv.authLogin(request), credentials)).toMatchObject({ ok: true })
  await second.quit()
})
