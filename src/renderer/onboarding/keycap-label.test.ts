/*
 * Checks the glyph and word of keycapLabel on Windows and macOS, loading the module anew for each
 * row.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.unstubAllGlobals()
  // Without this, later rows would get the cached module, evaluated under the first row's
  // platform.
  vi.resetModules()
})

test.each([
  ['Win32', 'RightShift', '⇧', 'Shift'],
  ['Win32', 'RightOption', null, 'Alt'],
  ['MacIntel', 'LeftCommand', '⌘', 'command'],
  ['Win32', 'CommandOrControl+K', null, 'Ctrl+K'],
  ['MacIntel', 'CommandOrControl+K', null, '⌘K'],
  ['Win32', '', null, '—'],
])('on %s the key for "%s" has %s and "%s" printed on it', async (platform, hotkey, glyph, word) => {
  vi.stubGlobal('navigator', { platform })
  const { keycapLabel } = await import('./keycap-label')
  expect(keycapLabel(hotkey)).toEqual({ glyph, word })
})
