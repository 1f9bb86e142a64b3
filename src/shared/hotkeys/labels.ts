/*
 * Turns a stored hotkey into the text shown to the user on each platform. Whole-hotkey labels for
 * arrows and single modifiers are tried first; otherwise the pieces are labelled one by one and
 * joined.
 */
import type { HotkeyPlatform } from './rules'

/** Labels of the modifier keys that can be a hotkey by themselves, as translation keys. */
export const SINGLE_KEY_LABELS: Record<HotkeyPlatform, ReadonlyMap<string, string>> = {
  mac: new Map([
    ['Fn', 'Fn (Globe)'],
    ['LeftOption', '左 ⌥'],
    ['RightOption', '右 ⌥'],
    ['LeftCommand', '左 ⌘'],
    ['RightCommand', '右 ⌘'],
    ['LeftShift', '左 ⇧'],
    ['RightShift', '右 ⇧'],
    ['LeftControl', '左 ⌃'],
    ['RightControl', '右 ⌃'],
  ]),
  windows: new Map([
    ['LeftOption', '左 Alt'],
    ['RightOption', '右 Alt'],
    ['LeftCommand', '左 Win'],
    ['RightCommand', '右 Win'],
    ['LeftShift', '左 Shift'],
    ['RightShift', '右 Shift'],
    ['LeftControl', '左 Ctrl'],
    ['RightControl', '右 Ctrl'],
  ]),
}

export const ARROW_LABELS: ReadonlyMap<string, string> = new Map([
  ['Left', '←'],
  ['Right', '→'],
  ['Up', '↑'],
  ['Down', '↓'],
])

/**
 * A modifier missing here is shown by its stored name, so Windows needs an entry only for
 * CommandOrControl.
 */
export const MODIFIER_LABELS: Record<HotkeyPlatform, ReadonlyMap<string, string>> = {
  mac: new Map([
    ['CommandOrControl', '⌘'],
    ['Shift', '⇧'],
    ['Alt', '⌥'],
  ]),
  windows: new Map([['CommandOrControl', 'Ctrl']]),
}

export function acceleratorLabel(accelerator: string, platform: HotkeyPlatform): string {
  // Matches the whole accelerator: "Fn+Up" becomes "↑", but "CommandOrControl+Up" isn't found and
  // ends as "⌘Up" on macOS.
  const label =
    ARROW_LABELS.get(accelerator.replace(/^Fn\+/, '')) ?? SINGLE_KEY_LABELS[platform].get(accelerator)
  if (label) return label
  const pieces = accelerator.split('+')
  const key = pieces.pop()!
  const modifiers = pieces.map(modifier => MODIFIER_LABELS[platform].get(modifier) ?? modifier)
  return [...modifiers, key].join(platform === 'mac' ? '' : '+')
}
