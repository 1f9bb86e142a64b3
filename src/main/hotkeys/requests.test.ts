import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { answerPages } from '../base/requests'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import type { FakeWindow } from '../base/testing/fake-windows'
import { hotkeyRequests } from './requests'

let desktop: FakeDesktop
let window: FakeWindow
const registerPrimaryHotkeys = vi.fn(async () => {})
const runtime = {
  clearHotkeys: async () => {},
  startHotkeyRecording: vi.fn(async () => {}),
  stopHotkeyRecording: async () => {},
}
beforeEach(() => {
  vi.clearAllMocks()
  desktop = installFakeDesktop()
  window = desktop.windows.create({ width: 1, height: 1, page: {} })
  const settings = { read: async () => DEFAULT_SETTINGS }
  const requests = hotkeyRequests({ ...desktop, settings, runtime, registerPrimaryHotkeys })
  answerPages(desktop.messages, { requests })
})
const ask = (name: string) => desktop.messages.ask(`nuv:${name}`, window.page)

test('hotkeys are suspended while a new one is recorded, until the page resumes them', async () => {
  expect(await ask('start-hotkey-recording')).toEqual({ started: true, error: null })
  await ask('stop-hotkey-recording')
  expect(mainState.hotkeySuspended).toBe(true)
  await ask('resume-hotkey')
  await ask('resume-hotkey')
  expect(registerPrimaryHotkeys).toHaveBeenCalledOnce()
})

test('hotkeys are resumed if the recording of a new one can’t start', async () => {
  runtime.startHotkeyRecording.mockRejectedValueOnce(new Error('not ready'))
  expect(await ask('start-hotkey-recording')).toEqual({ started: false, error: 'not ready' })
  expect(registerPrimaryHotkeys).toHaveBeenCalledOnce()
})

test('hotkeys are resumed when the page that suspended them crashes or reloads', async () => {
  await ask('suspend-hotkey')
  window.page.crash()
  window.page.reload()
  await vi.waitFor(() => expect(registerPrimaryHotkeys).toHaveBeenCalledOnce())
  expect(mainState.hotkeySuspended).toBe(false)
})
