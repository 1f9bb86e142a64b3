import { formatHotkey, type ParsedHotkey, tryParseHotkey } from '#shared/hotkeys/grammar'
import type { KeyGrabs } from '../../x11/key-grabs'
import type { GlobalShortcuts } from '../contract'

/** Shortcuts that work whichever application has the focus. */
export class SystemShortcuts implements GlobalShortcuts {
  readonly #registered = new Map<string, ParsedHotkey>()
  #grabs: KeyGrabs | null = null

  start(grabs: KeyGrabs): void {
    this.#grabs = grabs
  }

  register(accelerator: string, callback: () => void): boolean {
    const hotkey = tryParseHotkey(accelerator)
    if (!hotkey || !this.#grabs?.has(hotkey)) return false
    const name = formatHotkey(hotkey)
    if (this.#registered.has(name)) return false
    this.#registered.set(name, hotkey)
    // Warn later if another program has grabbed the keys: that is known only when the X server has answered.
    void this.#grabs.grab(hotkey, callback).then(isOurs => {
      if (isOurs || this.#registered.get(name) !== hotkey) return
      this.#registered.delete(name)
      console.warn(`Another program has taken the shortcut ${name}`)
    })
    return true
  }

  unregister(accelerator: string): void {
    const hotkey = tryParseHotkey(accelerator)
    if (hotkey && this.#registered.delete(formatHotkey(hotkey))) this.#grabs?.release(hotkey)
  }

  unregisterAll(): void {
    for (const hotkey of this.#registered.values()) this.#grabs?.release(hotkey)
    this.#registered.clear()
  }
}
