import type { HotkeyModifier, ParsedHotkey } from '#shared/hotkeys/grammar'
import { callMethod, type MessageBus, onSignal, openMessageBus } from '../desktop/system/message-bus'
import { KdeCaretaker } from './kde-caretaker'

const SERVICE = {
  destination: 'org.kde.kglobalaccel',
  path: '/kglobalaccel',
  interface: 'org.kde.KGlobalAccel',
}
const COMPONENT = 'org.kde.kglobalaccel.Component'
/** The application under which Plasma's settings list the shortcuts. */
const APPLICATION = { id: 'org.nuvra.Nuvra', name: 'Nuvra' }
/**
 * Suffix of the names of this process's shortcuts. It tells them from those of an earlier process, which may
 * be unregistered while this one registers the same keys.
 */
const OURS = `@${process.pid}`

/** Flags for Plasma: the shortcut works at once, and with this key even if Plasma has stored another. */
const AS_ASKED = 2 | 4

const NAMED_KEYS = 0x0100_0000
const FIRST_FUNCTION_KEY = NAMED_KEYS + 0x30
const KEYS: Record<string, number> = {
  ...{ Escape: 0x00, Tab: 0x01, Backspace: 0x03, Enter: 0x04, Delete: 0x07, Home: 0x10, End: 0x11 },
  ...{ Left: 0x12, Up: 0x13, Right: 0x14, Down: 0x15, PageUp: 0x16, PageDown: 0x17 },
}
const MODIFIERS: Record<HotkeyModifier, number | null> = {
  Shift: 0x0200_0000,
  CommandOrControl: 0x0400_0000,
  Alt: 0x0800_0000,
  Fn: null,
}

export interface ShortcutEvents {
  pressed(id: string): void
  released(id: string): void
}

/**
 * Registers hotkeys with Plasma, which then reports them to no other program. It doesn't ask the user. Plasma
 * keeps them when the process dies, so a `KdeCaretaker` unregisters them. Any that are left are unregistered
 * at the next start.
 */
export class KdeShortcuts {
  readonly #bus: MessageBus
  readonly #caretaker = new KdeCaretaker(APPLICATION.id)

  private constructor(bus: MessageBus) {
    this.#bus = bus
  }

  static async open(events: ShortcutEvents): Promise<KdeShortcuts> {
    const bus = await openMessageBus('session')
    if (!bus) throw new Error('There is no session bus')
    const shortcuts = new KdeShortcuts(bus)
    const follow = (member: string, listener: (id: string) => void) =>
      onSignal(bus, { sender: SERVICE.destination, interface: COMPONENT, member }, ([application, name]) => {
        const isOurs = application === APPLICATION.id && (name as string).endsWith(OURS)
        if (isOurs) listener((name as string).slice(0, -OURS.length))
      })
    await follow('globalShortcutPressed', events.pressed)
    await follow('globalShortcutReleased', events.released)
    const left = await shortcuts.#call('allActionsForComponent', 'as', [APPLICATION.id, '', '', ''])
    await Promise.all((left[0] as string[][]).map(([, name]) => shortcuts.#unregister(name!)))
    return shortcuts
  }

  /** Registers a key. Resolves to false when another program has it. */
  async take(id: string, purpose: string, key: number): Promise<boolean> {
    const name = id + OURS
    this.#caretaker.lookAfter(name)
    const action = [APPLICATION.id, name, APPLICATION.name, purpose]
    const registered = this.#call('doRegister', 'as', action)
    // Sets the key without waiting for `registered`, so that a call of `release` after `take` comes last.
    const taken = this.#call('setShortcutKeys', 'asa(ai)u', action, [[[key, 0, 0, 0]]], AS_ASKED)
    await registered
    const [keys] = (await taken) as [[number[]][]]
    return keys.some(([[first]]) => first === key)
  }

  async release(id: string): Promise<void> {
    await this.#unregister(id + OURS)
  }

  /** Disconnects from Plasma. The caretaker unregisters the remaining hotkeys a moment later. */
  close(): void {
    this.#caretaker.finish()
    this.#bus.disconnect()
  }

  async #unregister(name: string): Promise<void> {
    await this.#call('unregister', 'ss', APPLICATION.id, name)
  }

  #call(member: string, signature: string, ...body: unknown[]): Promise<unknown[]> {
    return callMethod(this.#bus, { ...SERVICE, member, signature, body })
  }
}

/** Converts a hotkey to Plasma's number for it; `null` for a modifier alone or Fn, which Plasma lacks. */
export function kdeKeyOf(hotkey: ParsedHotkey): number | null {
  if (hotkey.kind === 'bare') return null
  const { key } = hotkey
  const modifiers = hotkey.modifiers.map(name => MODIFIERS[name])
  if (modifiers.includes(null)) return null
  const [, functionKey] = /^F(\d+)$/.exec(key) ?? []
  const named = KEYS[key]
  const code = functionKey
    ? FIRST_FUNCTION_KEY + Number(functionKey) - 1
    : named !== undefined
      ? NAMED_KEYS + named
      : (key === 'Space' ? ' ' : key).charCodeAt(0)
  return modifiers.reduce<number>((sum, modifier) => sum + modifier!, code)
}
