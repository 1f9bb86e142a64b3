import { beforeEach, expect, test } from 'vitest'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { toggleDebugWindow } from './debug-window'

let desktop: FakeDesktop
beforeEach(() => {
  desktop = installFakeDesktop()
})

test('a debug window that could not be loaded is tried again with the next key', async () => {
  const { load } = desktop.windows
  desktop.windows.load = async () => {
    throw new Error('no such page')
  }
  await expect(toggleDebugWindow()).rejects.toThrow('no such page')
  expect(mainState.debugWindow).toBeNull()
  desktop.windows.load = load
  await toggleDebugWindow()
  expect(mainState.debugWindow?.isFocused()).toBe(true)
})

test('it is hidden only from the front, and its close hides it until the application quits', async () => {
  await toggleDebugWindow()
  const window = mainState.debugWindow!
  desktop.windows.create({ title: 'another', width: 1, height: 1, page: {} }).focus()
  await toggleDebugWindow()
  expect(window.isFocused()).toBe(true)
  await toggleDebugWindow()
  expect(window.isVisible()).toBe(false)

  await toggleDebugWindow()
  window.close()
  expect([window.isVisible(), window.isDestroyed()]).toEqual([false, false])
  mainState.isQuitting = true
  window.close()
  expect(mainState.debugWindow).toBeNull()
})
