import { setTimeout as delay } from 'node:timers/promises'
import { Mutex } from 'async-mutex'
import { Portal } from '../../wayland/portal'
import { log } from '../diagnostics'
import type { AgreedKeys, Agreements } from './agreements'
import type { KeyQuestions } from './key-questions'

const TRY_AGAIN_MS = 1000

const MODIFIER = /^(Shift|Control|Alt|Super)_[LR]$/

export interface PortalKey {
  id: string
  /** The key combination, as the desktop writes it. */
  trigger: string
  /** What the hotkey does, for the user to read in the desktop's question. */
  purpose: string
}

/** A hotkey as the desktop reports it. One without a description has no key any more. */
type Shortcut = [name: string, { trigger_description?: unknown }]

export interface KeyEvents {
  pressed(id: string): void
  /**
   * `durationMs` is how long the hotkey was held: 0 for a modifier alone, negative when the hotkeys were
   * given back or lost meanwhile.
   */
  released(id: string, durationMs: number): void
  /** Called when the user has withdrawn the permission for the hotkeys. */
  agreementChanged(): void
}

export interface KeySetParts {
  agreements: Agreements
  questions: KeyQuestions
  events: KeyEvents
}

/**
 * The hotkeys of one application id, which a Wayland desktop gives and takes back together. While the set is
 * open, no other program gets these keys. Only `ask` has the desktop ask the user about them.
 */
export class KeySet {
  readonly #application: string
  readonly #agreements: Agreements
  readonly #questions: KeyQuestions
  readonly #events: KeyEvents
  readonly #turns = new Mutex()
  #keys: PortalKey[] = []
  #isWanted = false
  #portal: Portal | null = null
  #session = ''
  /** Times at which the held hotkeys were pressed, by id. */
  readonly #held = new Map<string, number>()
  #retry: NodeJS.Timeout | undefined

  constructor(application: string, { agreements, questions, events }: KeySetParts) {
    this.#application = application
    this.#agreements = agreements
    this.#questions = questions
    this.#events = events
  }

  /** Whether the user has allowed all hotkeys of this set. */
  get isAllowed(): boolean {
    return this.#allowed.length === this.#keys.length
  }

  /** Whether the user has allowed any hotkeys for this application id, even if the set has other ones now. */
  get hasAgreement(): boolean {
    return this.#agreed.allowed.length > 0
  }

  /**
   * Replaces the hotkeys of this set. The old ones are released; the next `open` takes those of the new ones
   * that the user has allowed.
   */
  async change(keys: PortalKey[]): Promise<void> {
    await this.#turns.runExclusive(async () => {
      if (JSON.stringify(keys) === JSON.stringify(this.#keys)) return
      await this.#release()
      this.#keys = keys
    })
  }

  /** Takes the hotkeys that the user has allowed. Resolves when they work, or when they can't for now. */
  open(): Promise<void> {
    this.#isWanted = true
    return this.#follow()
  }

  close(): Promise<void> {
    this.#isWanted = false
    return this.#follow()
  }

  /** Has the desktop ask the user about new hotkeys. Resolves to whether all are allowed. */
  async ask(): Promise<boolean> {
    await this.#turns.runExclusive(async () => {
      if (this.isAllowed) return
      await this.#release()
      await this.#bind(this.#keys)
      await this.#questions.remember()
    })
    await this.#follow()
    return this.isAllowed
  }

  end(): void {
    clearTimeout(this.#retry)
    this.#isWanted = false
    this.#portal?.close()
  }

  get #agreed(): AgreedKeys {
    return this.#agreements.now.keys[this.#application] ?? { allowed: [], withdrawals: 0 }
  }

  get #allowed(): PortalKey[] {
    const { allowed } = this.#agreed
    return this.#keys.filter(key => allowed.includes(this.#nameOf(key)))
  }

  /**
   * The name under which the desktop stores a hotkey. GNOME keeps the first key that was requested under a
   * name, so the name contains the key. It also contains the number of withdrawals: hotkeys that the user has
   * withdrawn in GNOME's settings would have no effect under their old names.
   */
  #nameOf({ id, trigger }: PortalKey): string {
    return [id, trigger, this.#agreed.withdrawals].join(':')
  }

  /** Takes or releases the hotkeys, as `open` or `close` has asked for, if that brings up no question. */
  async #follow(): Promise<void> {
    clearTimeout(this.#retry)
    await this.#turns.runExclusive(async () => {
      if (!this.#isWanted) return this.#release()
      if (this.#session || this.#allowed.length === 0) return
      if (await this.#questions.endProgram()) await this.#bind(this.#allowed)
      else this.#retry = setTimeout(() => void this.#follow(), TRY_AGAIN_MS)
    })
  }

  async #bind(keys: PortalKey[]): Promise<void> {
    const start = performance.now()
    try {
      const portal = await this.#connect()
      this.#session = await portal.createSession()
      const { Variant } = await import('@jellybrick/dbus-next')
      const named = keys.map(key => [
        this.#nameOf(key),
        { description: new Variant('s', key.purpose), preferred_trigger: new Variant('s', key.trigger) },
      ])
      const { shortcuts } = await portal.ask('BindShortcuts', 'oa(sa{sv})sa{sv}', [this.#session, named, ''])
      const count = (shortcuts as unknown[]).length
      log(`${count} hotkeys taken for ${this.#application} after ${Math.round(performance.now() - start)} ms`)
      if (count > 0) this.#agreeTo(keys)
      else await this.#forget()
    } catch (error) {
      log(`the hotkeys for ${this.#application} could not be taken`, error)
      await this.#release()
    }
  }

  /**
   * Stores which hotkeys are allowed. Earlier ones are dropped, because the desktop also remembers only its
   * last request.
   */
  #agreeTo(keys: PortalKey[]): void {
    const { allowed: before, withdrawals } = this.#agreed
    const allowed = keys.map(key => this.#nameOf(key))
    if (allowed.join() !== before.join()) this.#agree({ allowed, withdrawals })
  }

  /**
   * Called when the desktop gives none of the hotkeys, as after the user has withdrawn them in its settings.
   */
  async #forget(): Promise<void> {
    // Counts a withdrawal of the hotkeys only once, although the desktop may report it twice.
    if (!this.#session) return
    this.#agree({ allowed: [], withdrawals: this.#agreed.withdrawals + 1 })
    await this.#release()
    this.#events.agreementChanged()
  }

  #agree(agreed: AgreedKeys): void {
    const { keys } = this.#agreements.now
    this.#agreements.change({ keys: { ...keys, [this.#application]: agreed } })
  }

  async #release(): Promise<void> {
    const session = this.#session
    this.#lose()
    if (session) await this.#portal?.closeSession(session)
  }

  #lose(): void {
    this.#session = ''
    for (const id of this.#held.keys()) this.#events.released(id, -1)
    this.#held.clear()
  }

  async #connect(): Promise<Portal> {
    if (this.#portal) return this.#portal
    const portal = await Portal.open('GlobalShortcuts', this.#application)
    this.#portal = portal
    await portal.on('Activated', ([session, name, time]) => {
      if (session === this.#session) this.#press(idOf(name), Number(time))
    })
    await portal.on('Deactivated', ([session, name, time]) => {
      if (session === this.#session) this.#lift(idOf(name), Number(time))
    })
    await portal.on('ShortcutsChanged', ([session, shortcuts]) => {
      const hasKeys = (shortcuts as Shortcut[]).some(([, { trigger_description }]) => trigger_description)
      if (session === this.#session && !hasKeys) void this.#forget()
    })
    void portal.ended.then(() => this.#beginAgain())
    return portal
  }

  #press(id: string, time: number): void {
    // Ignores the repeated presses of a key that is held down.
    if (this.#held.has(id)) return
    this.#held.set(id, time)
    this.#events.pressed(id)
    // GNOME never reports the release of a modifier that was pressed alone, nor whether it was part of a
    // combination. So it counts as released at once.
    if (this.#keys.some(key => key.id === id && MODIFIER.test(key.trigger))) this.#lift(id, time)
  }

  #lift(id: string, time: number): void {
    const since = this.#held.get(id)
    if (this.#held.delete(id)) this.#events.released(id, time - since!)
  }

  async #beginAgain(): Promise<void> {
    const session = this.#session
    this.#portal?.close()
    this.#portal = null
    this.#lose()
    await delay(TRY_AGAIN_MS)
    if (session) await (await this.#connect()).closeAbandoned(session)
    await this.#follow()
  }
}

const idOf = (name: unknown) => String(name).replace(/:.*/, '')
