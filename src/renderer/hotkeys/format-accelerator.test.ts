/*
 * Checks how three hotkeys are written on macOS, Windows and Linux.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.unstubAllGlobals()
  // The platform constants are kept by loaded modules, so each case has to import them anew after
  // its stub.
  vi.resetModules()
})

test.each([
  ['MacIntel', '⌘ + ⇧ + K', 'Fn + ↑', '右 ⇧'],
  ['Win32', 'Ctrl+Shift+K', 'Fn+↑', '右 Shift'],
  ['Linux x86_64', 'Ctrl+Shift+K', 'Fn+↑', '右 Shift'],
])('on %s hotkeys are written %s, %s and %s', async (platform, ...written) => {
  vi.stubGlobal('navigator', { platform })
  const { formatAccelerator } = await import('./format-accelerator')
  const hotkeys = ['CommandOrControl+Shift+K', 'Fn+Up', 'RightShift']
  expect(hotkeys.map(hotkey => formatAccelerator(hotkey))).toEqual(written)
})
