/*
 * Tests the account actions together with the real reducer and store; only the requests and the
 * toasts are faked. `openScreen` gives each test a fresh store and requests that succeed unless
 * the test overrides them. The tests then send view actions as the components would, await the
 * account actions, and check the state, the requests and the toast texts.
 */
import { expect, test, vi } from 'vitest'
import type { DeviceInfo } from '#shared/account/records'
import { translateUiText } from '#shared/i18n/translate'
import { createReducerStore } from '../../base/useReducerStore'
import { type AccountCollaborators, accountActions } from './account-actions'
import { accountViewReducer, INITIAL_ACCOUNT_VIEW } from './account-view-state'

type Api = AccountCollaborators['api']

function openScreen() {
  const api = {
    getDevices: vi.fn<Api['getDevices']>(async () => ({ ok: true, devices: [] })),
    logoutDevice: vi.fn<Api['logoutDevice']>(async ({ deviceId }) => ({ ok: true, deviceId })),
    updateProfile: vi.fn<Api['updateProfile']>(async () => ({ ok: true })),
    requestRecaptchaToken: vi.fn<Api['requestRecaptchaToken']>(async () => ({ ok: true, token: 'T' })),
    authResendVerification: vi.fn<Api['authResendVerification']>(async () => ({ ok: true, status: 'sent' })),
  }
  const store = createReducerStore(INITIAL_ACCOUNT_VIEW, accountViewReducer)
  const show = vi.fn()
  const actions = accountActions({
    api,
    store,
    toast: { show },
    // Fills in parameters as well, so the tests can compare whole messages, such as the one that
    // ends in "no emoji".
    t: (text, params) => translateUiText('zh', text, params),
  })
  const editName = (draft: string) => {
    store.send({ type: 'name.start', initial: 'Ada' })
    store.send({ type: 'name.change', draft })
  }
  // `told` flattens the arguments of the `show` calls. The actions pass just a text, so the result
  // is the list of texts in the order shown.
  return { api, store, actions, editName, told: () => show.mock.calls.flat() }
}

test('a nickname is not sent when only blanks were added or the edit was cancelled', async () => {
  const { api, store, actions, editName } = openScreen()
  // Trimmed, the draft equals the current name "Ada", so `saveName` closes the edit without a
  // request.
  editName(' Ada ')
  await actions.saveName('Ada')
  expect(store.read().nameEdit).toEqual({ phase: 'idle' })
  editName('Eve')
  store.send({ type: 'name.cancel' })
  await actions.saveName('Ada')
  expect(api.updateProfile).not.toHaveBeenCalled()
})

// The patterns ignore case, hence "BLANK". "no emoji" fits none of them and is shown as it is.
// "long outage" contains "long", but its code isn't a validation error, so it gets the general
// message, too.
test.each([
  ['display_name_exists', '', '该昵称已被占用'],
  ['validation_error:display_name', 'must not be BLANK', '昵称不能为空'],
  ['validation_error:display_name', 'is too long', '昵称最多 8 个汉字或 16 个英文字符'],
  ['validation_error:display_name', 'no emoji', '昵称修改失败: no emoji'],
  ['server_error', 'long outage', '昵称修改失败: long outage'],
])('a nickname refused with "%s: %s" shows the message "%s"', async (code, message, text) => {
  const { api, store, actions, editName, told } = openScreen()
  api.updateProfile.mockResolvedValue({ ok: false, code, message })
  // The blank draft becomes an empty name, which differs from "Ada". It is therefore sent, and the
  // service's refusal decides the message.
  editName(' ')
  await actions.saveName('Ada')
  expect(told()).toEqual([text])
  expect(store.read().nameEdit).toEqual({ phase: 'idle' })
})

test('the device list comes from the latest request, and stays when a request fails', async () => {
  // Holds one resolver for each request in the order they were made, so that the test can answer
  // them in another order.
  const answers: ((devices: DeviceInfo[]) => void)[] = []
  const { api, store, actions } = openScreen()
  api.getDevices.mockImplementation(
    () => new Promise(resolve => answers.push(devices => resolve({ ok: true, devices }))),
  )
  // Both calls run up to their request at once and take the numbers 1 and 2, as the initial state
  // has 0.
  const loads = [actions.loadDevices(), actions.loadDevices()]
  const [laptop, tower] = ['laptop', 'tower'].map(deviceId => ({ deviceId }) as DeviceInfo)
  answers[1]!([tower!])
  // This late answer belongs to request 1, while the state already waits for 2, so the reducer
  // drops it.
  answers[0]!([laptop!])
  await Promise.all(loads)
  expect(store.read().devices).toMatchObject({ phase: 'ready', devices: [tower] })

  api.getDevices.mockResolvedValue({ ok: false, code: 'server_error', message: 'out of order' })
  await actions.loadDevices()
  expect(store.read().devices).toMatchObject({ phase: 'error', message: 'out of order', devices: [tower] })
})

test('the question stays open when a device can’t be signed out, and confirming it twice sends one request', async () => {
  const { api, store, actions, told } = openScreen()
  api.logoutDevice.mockResolvedValueOnce({ ok: false, code: 'device_not_found', message: 'no such device' })
  store.send({ type: 'logoutDevice.prompt', deviceId: 'phone' })
  await actions.logoutDevice()
  expect(store.read().deviceLogout).toEqual({ phase: 'confirming', deviceId: 'phone' })
  // The first call moves the phase to `submitting` before it awaits anything, so the second finds
  // its submit refused. With the failed attempt above, that makes two requests, not three.
  await Promise.all([actions.logoutDevice(), actions.logoutDevice()])
  expect(api.logoutDevice).toHaveBeenCalledTimes(2)
  expect(store.read().deviceLogout).toEqual({ phase: 'closed' })
  expect(api.getDevices).toHaveBeenCalledOnce()
  expect(told()).toEqual(['no such device', '设备已下线'])
})

test('the verification mail can be requested once a minute, but again at once after a cancelled safety check', async () => {
  const { api, store, actions, told } = openScreen()
  const wantsCheck = { ok: false as const, code: 'recaptcha_token_required', message: '' }
  api.authResendVerification.mockResolvedValueOnce(wantsCheck)
  api.requestRecaptchaToken.mockResolvedValueOnce({ ok: false, error: 'cancelled' })
  await actions.resendVerification('ada@example.com')
  expect([store.read().resend, told()]).toEqual([{ phase: 'idle' }, []])

  // Forgets the calls so far but keeps the default answer, so the count below covers only the next
  // two attempts.
  api.authResendVerification.mockClear()

  await actions.resendVerification('ada@example.com')
  await actions.resendVerification('ada@example.com')
  expect(api.authResendVerification).toHaveBeenCalledOnce()
  expect(store.read().resend).toEqual({ phase: 'cooldown', secondsLeft: 60 })
  // The first 59 ticks count down from 60 to 1, and the last one ends the cooldown.
  for (let second = 0; second < 60; second++) store.send({ type: 'resend.tick' })
  expect(store.read().resend).toEqual({ phase: 'idle' })
})
