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
  /** As the desktop writes it. */
  trigger: string
  /** What it does, for the user to read. */
  purpose: string
}

/** As the desktop tells of one. Without a description it has no key any more. */
type Shortcut = [name: string, { trigger_description?: unknown }]

export interface KeyEvents {
  pressed(id: string): void
  /** After so many milliseconds; less than 0 when the desktop can't tell any more. */
  released(id: string, durationMs: number): void
  /** The user has agreed to something, or taken it back. */
  agreementChanged(): void
}

export interface KeySetParts {
  agreements: Agreements
  questions: KeyQuestions
  events: KeyEvents
}

/**
 * Keys that the desktop gives to one application id, all together. While the set is open, no other program gets them. Only
 * `ask` has the desktop ask its user about them.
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
  /** Since when each is held. */
  readonly #held = new Map<string, number>()
  #retry: NodeJS.Timeout | undefined

  constructor(application: string, { agreements, questions, events }: KeySetParts) {
    this.#application = application
    this.#agreements = agreements
    this.#questions = questions
    this.#events = events
  }

  /** Whether the user has agreed to all of them. */
  get isAllowed(): boolean {
    return this.#allowed.length === this.#keys.length
  }

  /** Whether the user has agreed to any keys, if only to others. */
  get hasAgreement(): boolean {
    return this.#agreed.allowed.length > 0
  }

  /** Other keys from now on, of those that the user has agreed to. */
  async change(keys: PortalKey[]): Promise<void> {
    await this.#turns.runExclusive(async () => {
      if (JSON.stringify(keys) === JSON.stringify(this.#keys)) return
      await this.#release()
      this.#keys = keys
    })
  }

  /** Settles when they are heard, or can't be for now. */
  open(): Promise<void> {
    this.#isWanted = true
    return this.#follow()
  }

  close(): Promise<void> {
    this.#isWanted = false
    return this.#follow()
  }

  /** Has the desktop ask about those that are new. Answers whether the user has agreed to all. */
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
   * GNOME keeps to the first key that it was asked for under a name, so the key is part of it. When the user has taken the
   * keys back there, they would stay without effect under their old names.
   */
  #nameOf({ id, trigger }: PortalKey): string {
    return [id, trigger, this.#agreed.withdrawals].join(':')
  }

  /** Brings the keys to where they are wanted, as far as that takes no question. */
  async #follow(): Promise<void> {
    clearTimeout(this.#retry)
    await this.#turns.runExclusive(async () => {
      if (!this.#isWanted) return this.#release()
      if (this.#session || this.#allowed.length === 0) return
      if (await this.#questions.areOver()) await this.#bind(this.#allowed)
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
      log(`${count} keys for ${this.#application} after ${Math.round(performance.now() - start)} ms`)
      if (count > 0) this.#agreeTo(keys)
      else await this.#forget()
    } catch (error) {
      log(`no keys for ${this.#application}`, error)
      await this.#release()
    }
  }

  /** The desktop, too, remembers only those that it was asked for last. */
  #agreeTo(keys: PortalKey[]): void {
    const { allowed: before, withdrawals } = this.#agreed
    const allowed = keys.map(key => this.#nameOf(key))
    if (allowed.join() !== before.join()) this.#agree({ allowed, withdrawals })
  }

  /** The user has taken them all back, in the desktop's own settings. */
  async #forget(): Promise<void> {
    // The desktop may say so twice.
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
    // A key held down repeats itself.
    if (this.#held.has(id)) return
    this.#held.set(id, time)
    this.#events.pressed(id)
    // GNOME never tells of the end of these, nor whether they were part of something else.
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
