import { SINGLE_KEY_LABELS } from '#shared/hotkeys/labels'
import type { Translate } from '#shared/i18n/translate'
import { actionHotkeyLabel } from '../widgets/action-hotkey-label'
import { HOTKEY_PLATFORM, IS_MAC } from '../widgets/platform'

/** The labels of the keys that the user has to press for a dictation, one for each key. */
export function welcomeKeys(hotkey: string, t: Translate): string[] {
  if (!hotkey) return ['—']
  if (hotkey === 'Fn') return ['fn']
  const label = t(actionHotkeyLabel(hotkey))
  if (SINGLE_KEY_LABELS[HOTKEY_PLATFORM].has(hotkey)) return [label]
  return IS_MAC ? (label.match(/[⌘⇧⌥]|[^⌘⇧⌥]+/g) ?? []) : label.split('+')
}
