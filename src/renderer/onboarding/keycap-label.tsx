/*
 * Turns a hotkey into the glyph and word of one keycap. Empty hotkeys and Fn are answered first,
 * single modifiers come from a table per platform, and everything else takes its word from
 * actionHotkeyLabel.
 */
import { Globe } from 'lucide-react'
import type { ReactNode } from 'react'
import { actionHotkeyLabel } from '../widgets/action-hotkey-label'
import { HOTKEY_PLATFORM } from '../widgets/platform'

export interface KeycapLabel {
  glyph: ReactNode
  word: string
}

const MODIFIERS: Record<string, { mac: KeycapLabel; windows: KeycapLabel }> = {
  Option: { mac: { glyph: '⌥', word: 'option' }, windows: { glyph: null, word: 'Alt' } },
  Command: { mac: { glyph: '⌘', word: 'command' }, windows: { glyph: null, word: 'Win' } },
  Shift: { mac: { glyph: '⇧', word: 'shift' }, windows: { glyph: '⇧', word: 'Shift' } },
  Control: { mac: { glyph: '⌃', word: 'control' }, windows: { glyph: null, word: 'Ctrl' } },
}

/** What is printed on the key of a hotkey: a word, and on some keys a glyph. */
export function keycapLabel(hotkey: string): KeycapLabel {
  if (!hotkey) return { glyph: null, word: '—' }
  if (hotkey === 'Fn') return { glyph: <Globe size={20} aria-hidden />, word: 'fn' }
  // The side is dropped for the lookup: RightOption becomes Option. CommandOrControl+K stays as it
  // is, finds no entry and falls through to the last line.
  const modifier = MODIFIERS[hotkey.replace(/^(Left|Right)/, '')]
  if (modifier) return modifier[HOTKEY_PLATFORM]
  return { glyph: null, word: actionHotkeyLabel(hotkey) }
}
