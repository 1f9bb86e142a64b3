// While a dictation records, four keys send it somewhere else: into a note, through a translation, to the
// dealer or through the writing assistant. Here is which accelerators each of them stands for, and who keeps
// a key that two of them want.

import { ARROW_KEYS, formatHotkey, type HotkeyModifier, parseHotkey, tryParseHotkey } from './grammar'

/** In the order of the HUD, which is that of precedence: of two slots with the same key the earlier one keeps it. */
export const ACTION_HOTKEY_SLOTS = ['note', 'translate', 'dealer', 'write'] as const
export type ActionHotkeySlot = (typeof ACTION_HOTKEY_SLOTS)[number]

export const ACTION_HOTKEY_KEYS = {
  note: 'noteActionHotkey',
  translate: 'translationActionHotkey',
  dealer: 'dealerActionHotkey',
  write: 'writeActionHotkey',
} as const satisfies Record<ActionHotkeySlot, string>

export interface HotkeySettings {
  hotkey: string
  hotkeySecondary: string
  capsuleHotkey: string
  noteActionHotkey: string
  translationActionHotkey: string
  dealerActionHotkey: string
  writeActionHotkey: string
}

type AcceleratorOwner = 'dictation' | 'capsule' | ActionHotkeySlot

export interface ActionHotkeyConflict {
  /** The slot that loses. */
  slot: ActionHotkeySlot
  conflictingWith: AcceleratorOwner
  attemptedKey: string
  conflictingAccelerator: string
}

export function actionHotkeyOf(settings: HotkeySettings, slot: ActionHotkeySlot): string {
  return settings[ACTION_HOTKEY_KEYS[slot]]
}

function withActionHotkey<Settings extends HotkeySettings>(
  settings: Settings,
  slot: ActionHotkeySlot,
  hotkey: string,
): Settings {
  return { ...settings, [ACTION_HOTKEY_KEYS[slot]]: hotkey }
}

export function dictationHotkeys(settings: HotkeySettings): string[] {
  return [settings.hotkey, settings.hotkeySecondary].filter(Boolean)
}

/** Some keyboards send Fn with every arrow, so an arrow with Fn alone is the bare arrow. */
export function normalizeActionHotkey(text: string): string {
  const hotkey = parseHotkey(text)
  const isFnArrow = hotkey.kind === 'combo' && hotkey.modifiers.join() === 'Fn' && isArrow(hotkey.key)
  return isFnArrow ? hotkey.key : formatHotkey(hotkey)
}

export function isFnArrowHotkey(text: string): boolean {
  const hotkey = tryParseHotkey(text)
  return hotkey?.kind === 'combo' && hotkey.modifiers.includes('Fn') && isArrow(hotkey.key)
}

function isArrow(key: string): boolean {
  return ARROW_KEYS.includes(key)
}

/**
 * The accelerators an action key stands for, its normal form first. Who still holds the modifiers of the
 * dictation hotkey while pressing the action key means the action key.
 */
export function hotkeyAcceleratorVariants(text: string, dictation: readonly string[]): string[] {
  if (!text) return []
  if (!tryParseHotkey(text)) return [text]
  const normal = normalizeActionHotkey(text)
  const action = parseHotkey(normal)
  if (action.kind === 'bare') return [normal]

  const withModifiers = (added: readonly HotkeyModifier[]) =>
    formatHotkey({ ...action, modifiers: [...action.modifiers, ...added] })
  const variants = new Set([normal])
  if (isArrow(action.key)) variants.add(withModifiers(['Fn']))
  for (const hotkey of dictation.map(tryParseHotkey)) {
    if (hotkey?.kind !== 'combo' || hotkey.modifiers.length === 0) continue
    variants.add(withModifiers(hotkey.modifiers))
    if (isArrow(action.key)) variants.add(withModifiers([...hotkey.modifiers, 'Fn']))
  }
  return [...variants]
}

function findActionHotkeyConflicts(settings: HotkeySettings): ActionHotkeyConflict[] {
  const dictation = dictationHotkeys(settings)
  const owners = new Map<string, AcceleratorOwner>(dictation.map(hotkey => [hotkey, 'dictation']))
  if (settings.capsuleHotkey) owners.set(settings.capsuleHotkey, 'capsule')

  const conflicts: ActionHotkeyConflict[] = []
  for (const slot of ACTION_HOTKEY_SLOTS) {
    const attemptedKey = actionHotkeyOf(settings, slot)
    const variants = hotkeyAcceleratorVariants(attemptedKey, dictation)
    const conflictingAccelerator = variants.find(variant => owners.has(variant))
    if (conflictingAccelerator === undefined) {
      for (const variant of variants) owners.set(variant, slot)
    } else {
      const conflictingWith = owners.get(conflictingAccelerator)!
      conflicts.push({ slot, conflictingWith, attemptedKey, conflictingAccelerator })
    }
  }
  return conflicts
}

export function findFirstActionHotkeyConflict(settings: HotkeySettings): ActionHotkeyConflict | null {
  return findActionHotkeyConflicts(settings)[0] ?? null
}

/** Empties every slot whose key is taken. Dictation and capsule hotkeys are never touched. */
export function resolveActionHotkeyConflicts<Settings extends HotkeySettings>(settings: Settings): Settings {
  return findActionHotkeyConflicts(settings).reduce(
    (resolved, { slot }) => withActionHotkey(resolved, slot, ''),
    settings,
  )
}
