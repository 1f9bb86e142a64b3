import { ARROW_LABELS, MODIFIER_LABELS, SINGLE_KEY_LABELS } from '#shared/hotkeys/labels'
import type { Translate } from '#shared/i18n/translate'
import { HOTKEY_PLATFORM, IS_MAC } from '../widgets/platform'

/** The text of a hotkey in its control, such as "⌘ + ⇧ + K" on macOS and "Ctrl+Shift+K" elsewhere. */
export function formatAccelerator(accelerator: string, t: Translate = text => text): string {
  const singleKey = SINGLE_KEY_LABELS[HOTKEY_PLATFORM].get(accelerator)
  if (singleKey) return t(singleKey)
  return accelerator
    .split('+')
    .map(key => MODIFIER_LABELS[HOTKEY_PLATFORM].get(key) ?? ARROW_LABELS.get(key) ?? key)
    .join(IS_MAC ? ' + ' : '+')
}
