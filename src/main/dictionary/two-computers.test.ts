// Two computers of one user, and a network that is slow and comes and goes: no edit is lost, and none is undone.
// For thousands of tries: RUNS=5000 npx vitest run --project unit dictionary/two-computers
import fc from 'fast-check'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newDictionaryEntry } from '#shared/dictionary/import'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import type { AccountTask } from '../backend/account-tasks'
import { DictionarySync } from './dictionary-sync'

const RUNS = Number(process.env.RUNS ?? 200)

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** The account at the back end. It stores the last list that it was sent. */
interface Account {
  entries: string[]
}

class Computer {
  isOnline = true
  delay = 0
  #settings: UserSettings = DEFAULT_SETTINGS
  readonly #sync: DictionarySync

  constructor(account: Account) {
    let baseline: object = { accountEmail: null, lastSyncedEntries: [] }
    const task: AccountTask = {
      account: 'ada@example.com',
      isOver: () => false,
      throwIfOver() {},
      request: async (_, { method, body } = {}) => {
        await this.#travel()
        if (method === 'PUT') account.entries = (body as Account).entries
        const answer = JSON.stringify(account)
        await this.#travel()
        return new Response(answer)
      },
    }
    this.#sync = new DictionarySync({
      tasks: { begin: async () => task } as never,
      settings: {
        read: async () => this.#settings,
        hasLostTerms: async () => false,
        acceptDictionary: async () => {},
      },
      applySettings: async update => {
        this.#settings = typeof update === 'function' ? update(this.#settings) : update
        return null as never
      },
      baseline: {
        read: async () => baseline,
        write: async (next: object) => {
          baseline = next
        },
      } as never,
    })
  }

  get terms(): string[] {
    return this.#settings.dictionary.map(({ canonical }) => canonical).sort()
  }

  edit(change: (dictionary: UserSettings['dictionary']) => UserSettings['dictionary']): void {
    this.#settings = { ...this.#settings, dictionary: change(this.#settings.dictionary) }
    void this.#sync.requestDictionarySync('local-edit')
  }

  look(): void {
    void this.#sync.requestDictionarySync('focus')
  }

  async #travel(): Promise<void> {
    if (!this.isOnline) throw new Error('no network')
    if (this.delay) await new Promise(resolve => setTimeout(resolve, this.delay))
  }
}

const step = fc.record({
  at: fc.constantFrom(0, 1),
  does: fc.constantFrom('add', 'add', 'delete', 'look', 'go offline', 'go online'),
  which: fc.nat(9),
  delay: fc.constantFrom(0, 50, 400, 4_000),
  pause: fc.constantFrom(0, 10, 100, 1_000),
})

test('after edits at nearly the same time, both computers have every term that was added and not deleted', async () => {
  const check = fc.asyncProperty(fc.array(step, { maxLength: 40 }), async steps => {
    const account: Account = { entries: [] }
    const computers = [new Computer(account), new Computer(account)]
    const wanted = new Set<string>()
    for (const [index, { at, does, which, delay, pause }] of steps.entries()) {
      const computer = computers[at]!
      computer.delay = delay
      if (does === 'add') {
        wanted.add(`term ${index}`)
        computer.edit(dictionary => [newDictionaryEntry(`term ${index}`), ...dictionary])
      } else if (does === 'delete') {
        const gone = computer.terms[which % computer.terms.length]
        wanted.delete(gone ?? '')
        computer.edit(dictionary => dictionary.filter(({ canonical }) => canonical !== gone))
      } else if (does === 'look') computer.look()
      else computer.isOnline = does === 'go online'
      await vi.advanceTimersByTimeAsync(pause)
    }
    for (const computer of computers) Object.assign(computer, { isOnline: true, delay: 0 })
    for (let round = 0; round < 6; round++) {
      for (const computer of computers) computer.look()
      await vi.advanceTimersByTimeAsync(61_000)
    }
    const expected = [...wanted].sort()
    expect([...account.entries].sort()).toEqual(expected)
    for (const { terms } of computers) expect(terms).toEqual(expected)
  })
  await fc.assert(check, { numRuns: RUNS })
})
