/*
 * Checks how action hotkeys are normalized, expanded into accelerators and cleared when two
 * hotkeys want the same one. The conflict cases start from a shared set of defaults without
 * conflicts, override a few hotkeys, and compare both the cleaned settings and the first conflict
 * found.
 */
import { describe, expect, test } from 'vitest'
import {
  findFirstActionHotkeyConflict,
  type HotkeySettings,
  hotkeyAcceleratorVariants,
  isFnArrowHotkey,
  normalizeActionHotkey,
  resolveActionHotkeyConflicts,
} from './action-hotkeys'

/**
 * These don't collide: the bare "Fn" adds no modifiers to the action hotkeys, so each arrow only
 * claims itself and its Fn form, such as "Left" and "Fn+Left".
 */
const defaults: HotkeySettings = {
  hotkey: 'Fn',
  hotkeySecondary: '',
  capsuleHotkey: 'RightShift',
  noteActionHotkey: 'Left',
  translationActionHotkey: 'Up',
  dealerActionHotkey: 'Right',
  writeActionHotkey: 'Down',
}

test('an arrow means the same with and without Fn', () => {
  expect(normalizeActionHotkey('Fn+Up')).toBe('Up')
  // Fn is dropped only when it is the sole modifier. Here Shift is held too, so the text is merely
  // put in the written order.
  expect(normalizeActionHotkey('Fn+Shift+Up')).toBe('Shift+Fn+Up')
  expect(['fn+left', 'Shift+Fn+Up', 'Up', 'Fn+A', '?'].map(isFnArrowHotkey)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

// Only dictation hotkeys with modifiers add variants. "Fn" is bare, "F5" has no modifiers and "?"
// can't be parsed, so "Left" keeps its two forms. "Shift+C" adds a Shift that "Shift+A" already
// has, and the duplicate vanishes.
test.each<[string, string[], string[]]>([
  [
    'Fn+Left',
    ['CommandOrControl+Shift+Space'],
    ['Left', 'Fn+Left', 'CommandOrControl+Shift+Left', 'CommandOrControl+Shift+Fn+Left'],
  ],
  ['Left', ['Fn', 'F5', '?'], ['Left', 'Fn+Left']],
  ['shift+a', ['Alt+B', 'Shift+C'], ['Shift+A', 'Alt+Shift+A']],
  ['RightShift', ['Alt+A'], ['RightShift']],
  ['?', ['Alt+A'], ['?']],
  ['', ['Alt+A'], []],
])(
  'the action hotkey %j with the dictation hotkeys %j has the accelerators %j',
  (action, dictation, variants) => expect(hotkeyAcceleratorVariants(action, dictation)).toEqual(variants),
)

// Each row holds the changed settings, the settings expected after cleaning, and the owner and
// accelerator of the first conflict. In the dictation row, "A" expands to "A" and "Alt+A", and the
// second is already taken.
describe('two hotkeys on one accelerator', () => {
  test.each<[string, Partial<HotkeySettings>, Partial<HotkeySettings>, string?, string?]>([
    ['the defaults agree', {}, {}],
    [
      'the defaults elsewhere agree',
      { hotkey: 'CommandOrControl+Shift+Space' },
      { hotkey: 'CommandOrControl+Shift+Space' },
    ],
    [
      'the earlier slot keeps its key',
      { noteActionHotkey: 'Fn+Left', translationActionHotkey: 'Left' },
      { noteActionHotkey: 'Fn+Left', translationActionHotkey: '' },
      'note',
      'Left',
    ],
    [
      'dictation wins over a slot',
      { hotkeySecondary: 'Alt+A', noteActionHotkey: 'A' },
      { hotkeySecondary: 'Alt+A', noteActionHotkey: '' },
      'dictation',
      'Alt+A',
    ],
    [
      'the capsule wins over a slot',
      { writeActionHotkey: 'RightShift' },
      { writeActionHotkey: '' },
      'capsule',
      'RightShift',
    ],
    [
      'a cleared slot takes nothing',
      { capsuleHotkey: 'Left', dealerActionHotkey: 'Fn+Left', writeActionHotkey: '?' },
      { capsuleHotkey: 'Left', noteActionHotkey: '', dealerActionHotkey: '', writeActionHotkey: '?' },
      'capsule',
      'Left',
    ],
  ])('%s', (_, change, cleaned, conflictingWith, conflictingAccelerator) => {
    const settings = { ...defaults, ...change }
    const resolved = resolveActionHotkeyConflicts(settings)
    expect(resolved).toEqual({ ...defaults, ...cleaned })
    const conflict = findFirstActionHotkeyConflict(settings)
    // Without a conflict both members are undefined, which matches rows that leave out the last
    // two columns.
    expect([conflict?.conflictingWith, conflict?.conflictingAccelerator]).toEqual([
      conflictingWith,
      conflictingAccelerator,
    ])
    // One pass has to be enough: a slot that loses registers none of its accelerators, so clearing
    // it can't upset the slots after it.
    expect(findFirstActionHotkeyConflict(resolved)).toBeNull()
  })
})
