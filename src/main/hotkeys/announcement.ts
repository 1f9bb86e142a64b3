// Some desktops ask the user before a program may receive a hotkey. They are told the hotkeys in advance,
// each with its purpose, so that they don't ask about every single one.
import { ACTION_HOTKEY_SLOTS, type ActionHotkeySlot, actionHotkeyOf } from '#shared/hotkeys/action-hotkeys'
import { translateUiText } from '#shared/i18n/translate'
import type { AnnouncedHotkey } from '#shared/runtime/requests'
import type { UserSettings } from '#shared/settings/schema'
import { resolveAppUiLocale } from '../base/language'
import { actionHotkeyId, CANCEL_ID, PRIMARY_HOTKEYS, type PrimaryHotkey } from './hotkey-ids'

const PRIMARY_PURPOSES: Record<PrimaryHotkey['id'], string> = {
  dictation: '开始和结束听写',
  'dictation-alt': '开始和结束听写（备用）',
  capsule: '打开快速笔记',
}

const ACTION_PURPOSES: Record<ActionHotkeySlot, string> = {
  note: '结束听写并存为笔记',
  translate: '结束听写并翻译',
  dealer: '结束听写并搜索',
  write: '结束听写并代写',
}

/**
 * Returns the hotkeys for the desktop, without the additional accelerators of action hotkeys. If two have the
 * same key, only the first is included, as only that one is registered.
 */
export function hotkeysToAnnounce(settings: UserSettings, hasCapsule: boolean): AnnouncedHotkey[] {
  const language = resolveAppUiLocale(settings).resolved
  const hotkeys: AnnouncedHotkey[] = []
  const announce = (id: string, accelerator: string, purpose: string, isPassing: boolean) => {
    if (!accelerator || hotkeys.some(other => other.accelerator === accelerator)) return
    hotkeys.push({ id, accelerator, purpose: translateUiText(language, purpose), isPassing })
  }
  for (const { id, setting } of PRIMARY_HOTKEYS)
    if (id !== 'capsule' || hasCapsule) announce(id, settings[setting], PRIMARY_PURPOSES[id], false)
  for (const slot of ACTION_HOTKEY_SLOTS)
    announce(actionHotkeyId(slot, 0), actionHotkeyOf(settings, slot), ACTION_PURPOSES[slot], true)
  announce(CANCEL_ID, 'Escape', '放弃听写', true)
  return hotkeys
}
