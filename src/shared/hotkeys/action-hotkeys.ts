// Action hotkeys: four keys that end a dictation and send its text into a note, through a translation, to the
// parallel search (code name "dealer") or through the writing assistant. This file determines the
// accelerators of each key, and which hotkey keeps a key that two of them have.

import { ARROW_KEYS, formatHotkey, type HotkeyModifier, parseHotkey, tryParseHotkey } from './grammar'

/** Actions in the order of the HUD. If two have the same key, the earlier one keeps it. */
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
  /** The action that loses its hotkey to `conflictingWith`. */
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

/**
 * Returns an action hotkey in its normal form. Some keyboards send Fn with every arrow key, so an arrow with
 * only Fn becomes the arrow alone.
 */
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
 * Returns the accelerators of an action hotkey, its normal form first. The others add the modifiers of the
 * dictation hotkeys, which the user may still be holding, and Fn, which some keyboards send with arrow keys.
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

/** Clears each action hotkey that loses its key to another. Dictation and capsule hotkeys never change. */
export function resolveActionHotkeyConflicts<Settings extends HotkeySettings>(settings: Settings): Settings {
  return findActionHotkeyConflicts(settings).reduce(
    (resolved, { slot }) => withActionHotkey(resolved, slot, ''),
    settings,
  )
}
