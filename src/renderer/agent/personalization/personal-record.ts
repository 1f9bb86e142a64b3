import { Mutex } from 'async-mutex'
import { deepEqual } from '#shared/snapshot/deep-equal'

export interface PersonalRecordState<Value> {
  /** What the agent knows about the user, with edits that aren't saved yet. */
  value: Value
  loadState: 'idle' | 'loading' | 'loaded' | 'error'
  saveState: 'idle' | 'dirty' | 'saving' | 'saved' | 'error'
}

export type PersonalRequest = 'get' | 'put' | 'delete'

interface PersonalRecordOptions<Value> {
  empty: Value
  load: () => Promise<Value>
  save: (value: Value) => Promise<Value>
  onChange: () => void
  onFailure: (request: PersonalRequest, error: unknown) => void
}

const SAVE_DELAY_MS = 600
const TIME_LIMITS_MS: Record<PersonalRequest, number> = { get: 12_000, put: 15_000, delete: 15_000 }

/**
 * Loads and saves something that the agent knows about the user, such as its memory. The user can edit it
 * while it is still loading. It is saved 0.6 s after the last edit.
 */
export class PersonalRecord<Value extends object> {
  readonly #options: PersonalRecordOptions<Value>
  // One request at a time: responses in another order would show something else than is stored.
  readonly #requests = new Mutex()
  #state: PersonalRecordState<Value>
  /** The value that was last loaded or saved. */
  #stored: Value
  #timer: ReturnType<typeof setTimeout> | undefined
  #isClosed = false

  constructor(options: PersonalRecordOptions<Value>) {
    this.#options = options
    this.#stored = options.empty
    this.#state = { value: options.empty, loadState: 'idle', saveState: 'idle' }
  }

  get state(): PersonalRecordState<Value> {
    return this.#state
  }

  load(): Promise<void> {
    clearTimeout(this.#timer)
    this.#set({ loadState: 'loading' })
    return this.#requests.runExclusive(async () => {
      if (await this.#ask('get', this.#options.load, this.#stored)) this.#set({ loadState: 'loaded' })
      else this.#set({ loadState: 'error' })
      this.#saveSoon()
    })
  }

  edit(changed: Partial<Value>): void {
    this.#set({ value: { ...this.#state.value, ...changed } })
    this.#saveSoon()
  }

  /** Deletes the stored value by `ask`, a request of its own. Text that the user types meanwhile stays. */
  clear(ask: () => Promise<Value>): Promise<void> {
    clearTimeout(this.#timer)
    const cleared = this.#state.value
    this.#set({ saveState: 'saving' })
    return this.#requests.runExclusive(async () => {
      if (await this.#ask('delete', ask, cleared)) this.#saveSoon()
    })
  }

  /** Saves edits now, without waiting for SAVE_DELAY_MS. */
  flush = (): Promise<void> => {
    clearTimeout(this.#timer)
    return this.#requests.runExclusive(async () => {
      const { value, loadState } = this.#state
      if (loadState !== 'loaded' || deepEqual(value, this.#stored)) return
      this.#set({ saveState: 'saving' })
      if (await this.#ask('put', () => this.#options.save(value), value)) this.#saveSoon()
    })
  }

  /** Sends no further requests, and ignores responses that are still to come. */
  close(): void {
    clearTimeout(this.#timer)
    this.#isClosed = true
  }

  /**
   * Sends a request and takes over the value in its response, except for fields that the user has changed
   * since `base`. Resolves to false when the request has failed or the record is closed.
   */
  async #ask(request: PersonalRequest, ask: () => Promise<Value>, base: Value): Promise<boolean> {
    if (this.#isClosed) return false
    try {
      const stored = await withinTime(ask(), TIME_LIMITS_MS[request])
      if (this.#isClosed) return false
      this.#stored = stored
      this.#set({ value: { ...stored, ...changesSince(base, this.#state.value) } })
      return true
    } catch (error) {
      if (this.#isClosed) return false
      this.#set({ saveState: 'error' })
      this.#options.onFailure(request, error)
      return false
    }
  }

  #saveSoon(): void {
    clearTimeout(this.#timer)
    if (this.#isClosed || this.#state.loadState !== 'loaded') return
    const isSaved = deepEqual(this.#state.value, this.#stored)
    this.#set({ saveState: isSaved ? 'saved' : 'dirty' })
    if (!isSaved) this.#timer = setTimeout(this.flush, SAVE_DELAY_MS)
  }

  #set(changed: Partial<PersonalRecordState<Value>>): void {
    this.#state = { ...this.#state, ...changed }
    this.#options.onChange()
  }
}

function changesSince<Value extends object>(base: Value, value: Value): Partial<Value> {
  const names = Object.keys(value) as (keyof Value)[]
  const changed = names.filter(name => value[name] !== base[name])
  return Object.fromEntries(changed.map(name => [name, value[name]])) as Partial<Value>
}

function withinTime<Answer>(answer: Promise<Answer>, milliseconds: number): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const error = new Error(`style profile request timed out after ${milliseconds}ms`)
    const timer = setTimeout(() => reject(error), milliseconds)
    answer.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
