import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { PASSWORD, startTestBackend, TestUser } from '../../../../platform/backend/testing/test-user'
import { TestInstallation } from '../../account/testing/test-installation'
import { createAsrSession } from './speech-session'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
const email = 'ada@example.com'
const signIn = () => here.ask('authLogin', { email, password: PASSWORD })
beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = await startTestBackend()
  await TestUser.register(backend, email, 'phone')
  here = await TestInstallation.create(backend)
})
afterAll(async () => {
  await here.remove()
  await backend.close()
})

test('a signed-in user gets a speech session, even with an expired access token', async () => {
  await backend.set({ accessTokenSeconds: 0 })
  await signIn()
  await backend.reset()
  const session = await createAsrSession(here.account.client)
  expect(session).toMatchObject({ audio: { codec: 'pcm_s16le' }, protocol: { ready_event: true } })
})

test('a refused speech session reports the error code and is not requested again', async () => {
  await backend.fail({ path: '/v1/realtime/session', status: 429, code: 'rate_limited', times: 1 })
  const refused = createAsrSession(here.account.client)
  await expect(refused).rejects.toMatchObject({
    name: 'AsrSessionError',
    code: 'rate_limited',
    httpStatus: 429,
  })

  await backend.fail({ path: '/v1/realtime/session', status: 401, code: 'device_revoked' })
  await expect(createAsrSession(here.account.client)).rejects.toMatchObject({ code: 'device_revoked' })
  expect(await here.authState()).toMatchObject({ status: 'unauthenticated' })
  await expect(createAsrSession(here.account.client)).rejects.toMatchObject({ code: 'unauthorized' })
})
