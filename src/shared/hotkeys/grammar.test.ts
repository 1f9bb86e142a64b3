/*
 * Checks the hotkey grammar in both directions: loose spellings become one stored text, bad input
 * is refused with an exact reason, and generated hotkeys survive formatting and parsing. The
 * tables pin single cases, and the property test covers combinations of modifiers and keys.
 */
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import {
  BARE_HOTKEYS,
  canonicalizeHotkey,
  formatHotkey,
  HOTKEY_KEY_NAMES,
  HOTKEY_MODIFIERS,
  HotkeyParseError,
  type ParsedHotkey,
  parseHotkey,
} from './grammar'

describe('hotkey texts', () => {
  test.each([
    [' Command + Shift +  Space ', 'CommandOrControl+Shift+Space'],
    ['ctrl+SHIFT+spacebar', 'CommandOrControl+Shift+Space'],
    ['Shift+Alt+a', 'Alt+Shift+A'],
    ['Ctrl+Cmd+K', 'CommandOrControl+K'],
    ['a', 'A'],
    ['esc', 'Escape'],
    ['arrowleft', 'Left'],
    ['f24', 'F24'],
    ["opt+'", "Alt+'"],
    ['RightShift', 'RightShift'],
    ['fn+left', 'Fn+Left'],
  ])('%j is stored as %s', (written, stored) => expect(canonicalizeHotkey(written)).toBe(stored))

  // The reasons also pin the order of the checks. "Hyper+F99" has two errors, but modifiers are
  // examined before the key. Bare names are case-sensitive, so "rightshift" falls through to the
  // key lookup and fails there.
  test.each<[unknown, string]>([
    [7, 'not a string'],
    ['  ', 'empty'],
    ['Cmd+', 'leading or trailing "+"'],
    ['F25', 'unrecognized key "F25"'],
    ['rightshift', 'unrecognized key "rightshift"'],
    ['fn', 'unrecognized key "fn"'],
    ['constructor', 'unrecognized key "constructor"'],
    ['Shift+Fn', 'trailing modifier "Fn" — missing key?'],
    ['Shift+RightShift', '"RightShift" is a bare hotkey and cannot appear in a combo'],
    [
      'LeftShift+A',
      '"LeftShift" is a bare hotkey and cannot appear in a combo; use Cmd/Alt/Shift/Fn instead',
    ],
    ['Hyper+F99', 'unknown modifier "Hyper"'],
    ['Shift+F99', 'unrecognized key "F99"'],
  ])('%j is refused: %s', (written, reason) => {
    expect(() => parseHotkey(written)).toThrow(new HotkeyParseError(written, reason))
  })

  test('every hotkey is the same after it is formatted and parsed', () => {
    // fc.subarray keeps the order of its source, so the modifiers arrive in the order parseHotkey
    // returns. A shuffled list would fail the comparison below.
    const combination = fc.record({
      kind: fc.constant('combo' as const),
      modifiers: fc.subarray([...HOTKEY_MODIFIERS]),
      key: fc.constantFrom(...HOTKEY_KEY_NAMES),
    })
    const bare = fc.record({ kind: fc.constant('bare' as const), key: fc.constantFrom(...BARE_HOTKEYS) })
    fc.assert(
      fc.property(fc.oneof(combination, bare), (hotkey: ParsedHotkey) => {
        expect(parseHotkey(formatHotkey(hotkey))).toEqual(hotkey)
        // No key name contains "+", so this only puts spaces around separators.
        expect(canonicalizeHotkey(formatHotkey(hotkey).replaceAll('+', ' + '))).toBe(formatHotkey(hotkey))
      }),
    )
  })
})
