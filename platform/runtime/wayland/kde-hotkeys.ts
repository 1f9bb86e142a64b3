import { tryParseHotkey } from '#shared/hotkeys/grammar'
import { KdeShortcuts, kdeKeyOf } from '../../wayland/kde-shortcuts'
import type { KeyGrabs } from '../../x11/key-grabs'
import type { AnnouncedHotkey, DesktopEvents, HotkeyRegistration, HotkeyRequest } from '../desktop-access'
import { log } from '../diagnostics'
import { Hotkeys } from '../x11/hotkeys'

type HotkeyEvents = Pick<DesktopEvents, 'hotkeyPressed' | 'hotkeyReleased'>

interface Taken {
  accelerator: string
  key: number
}

/**
 * Hotkeys on Plasma with Wayland. KWin passes a key that an X11 program has grabbed on to the focused window,
 * too: a terminal would get each hotkey as a character. So Plasma's own service takes the hotkeys, and X11
 * reports only modifiers that are pressed alone.
 */
export class KdeHotkeys extends Hotkeys {
  readonly areAllowed = true
  readonly #events: HotkeyEvents
  readonly #shortcuts: Promise<KdeShortcuts>
  readonly #taken = new Map<string, Taken>()
  readonly #heldSince = new Map<string, number>()
  #purposes = new Map<string, string>()
  #isQuiet = false

  constructor(grabs: KeyGrabs, events: HotkeyEvents) {
    super(grabs, events)
    this.#events = events
    this.#shortcuts = KdeShortcuts.open({
      pressed: id => this.#press(id),
      released: id => this.#lift(id),
    })
    this.#shortcuts.catch(error => log("Plasma's hotkey service could not be opened", error))
  }

  /** Always resolves to true, because Plasma gives hotkeys without asking the user. */
  ask = async () => true

  async announce(hotkeys: AnnouncedHotkey[]): Promise<void> {
    this.#purposes = new Map(hotkeys.map(({ id, purpose }) => [id, purpose]))
  }

  override async register(request: HotkeyRequest): Promise<HotkeyRegistration> {
    const { id, accelerator } = request
    const hotkey = tryParseHotkey(accelerator)
    const key = hotkey && kdeKeyOf(hotkey)
    if (!key) return super.register(request)
    this.unregister(id)
    const taken = { accelerator, key }
    this.#taken.set(id, taken)
    if (this.#isQuiet || (await this.#take(id, taken))) return { ok: true, id, accelerator }
    if (this.#taken.get(id) === taken) this.unregister(id)
    return { ok: false, error: 'taken', message: 'Another program uses it' }
  }

  override unregister(id: string): boolean {
    if (!this.#taken.delete(id)) return super.unregister(id)
    this.#letGo(id)
    return true
  }

  override clear(): void {
    super.clear()
    for (const id of [...this.#taken.keys()]) this.unregister(id)
  }

  override setSilent(isSilent: boolean): void {
    super.setSilent(isSilent)
    if (isSilent === this.#isQuiet) return
    this.#isQuiet = isSilent
    for (const [id, taken] of this.#taken) {
      if (isSilent) this.#letGo(id)
      else void this.#take(id, taken)
    }
  }

  async end(): Promise<void> {
    this.#taken.clear()
    const shortcuts = await this.#shortcuts.catch(() => null)
    shortcuts?.close()
  }

  #take(id: string, { accelerator, key }: Taken): Promise<boolean> {
    const purpose = this.#purposes.get(id) ?? accelerator
    return this.#shortcuts.then(shortcuts => shortcuts.take(id, purpose, key)).catch(() => false)
  }

  #letGo(id: string): void {
    this.#heldSince.delete(id)
    this.#shortcuts.then(shortcuts => shortcuts.release(id)).catch(() => {})
  }

  #press(id: string): void {
    // Ignores the repeated presses of a key that is held down.
    if (!this.#taken.has(id) || this.#heldSince.has(id)) return
    this.#heldSince.set(id, performance.now())
    this.#events.hotkeyPressed(id)
  }

  #lift(id: string): void {
    const since = this.#heldSince.get(id)
    if (!this.#heldSince.delete(id)) return
    this.#events.hotkeyReleased(id, Math.round(performance.now() - since!), Date.now())
  }
}
