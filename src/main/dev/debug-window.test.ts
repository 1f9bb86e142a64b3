import { beforeEach, expect, test } from 'vitest'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { toggleDebugWindow } from './debug-window'

let desktop: FakeDesktop
beforeEach(() => {
  desktop = installFakeDesktop()
})

test('if the debug window couldn’t be loaded, the next key press tries it again', async () => {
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

test('the key hides the debug window only if it has the focus, and closing it only hides it until the quit', async () => {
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
