// Runs random dictations with random failures, and checks that everything the user has said can be found
// afterwards, unless they cancelled the dictation. For thousands of runs:
// RUNS=5000 npx vitest run --project unit nothing-lost
import fc from 'fast-check'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HistoryEntry } from '#shared/history/records'
import type { NoteEntry } from '#shared/notes/records'
import type { Feature } from '../base/feature'
import { cancelSession, stopSession } from '../base/host'
import { liveSession } from '../base/running-session'
import { mainState } from '../base/state'
import { FakeDictation } from '../dictation/testing/fake-dictation'
import { type Chance, SimulatedProgram } from '../dictation/testing/simulated-program'
import { createHotkeys } from '../hotkeys'

const RUNS = Number(process.env.RUNS ?? 300)

// Files are kept in memory, so that a simulated crash can come between any two file operations.
const disk = vi.hoisted(() => new Map<string, string>())
vi.mock('node:fs/promises', async importOriginal => ({
  ...(await importOriginal<object>()),
  mkdir: async () => {},
  async readFile(file: string) {
    if (disk.has(file)) return disk.get(file)
    throw Object.assign(new Error(`ENOENT: ${file}`), { code: 'ENOENT' })
  },
  writeFile: async (file: string, content: string) => void disk.set(file, content),
  rm: async (file: string) => void disk.delete(file),
  async rename(from: string, to: string) {
    disk.set(to, disk.get(from)!)
    disk.delete(from)
  },
}))
// Vitest's fake timers leave out `node:timers/promises`, so it is replaced by a version that uses them.
vi.mock('node:timers/promises', async importOriginal => ({
  ...(await importOriginal<object>()),
  setTimeout: (milliseconds: number, value: unknown, { signal }: { signal?: AbortSignal } = {}) =>
    new Promise((resolve, reject) => {
      setTimeout(resolve, milliseconds, value)
      if (signal?.aborted) reject(signal.reason)
      signal?.addEventListener('abort', () => reject(signal.reason))
    }),
}))

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

class World {
  readonly history = new Map<string, HistoryEntry>()
  readonly notes = new Map<string, NoteEntry>()
  readonly noteRecordings = new Set<string>()
  readonly copied: string[] = []
  readonly searched: string[] = []
  /** Words that were shown to the user while they spoke. */
  readonly seen = new Set<string>()
  /** Sessions that the user has cancelled while they spoke. */
  readonly givenUp = new Set<string | undefined>()
  /**
   * Sessions cancelled so early that their recording isn't kept, with the number of words spoken until then.
   */
  readonly withoutSound = new Map<string, number>()
  readonly program: SimulatedProgram
  readonly #chance: Chance
  #dictation!: FakeDictation
  #features: Feature[] = []
  #starts = 0
  #words = 0

  constructor(chance: Chance) {
    disk.clear()
    vi.clearAllTimers()
    this.#chance = chance
    this.program = new SimulatedProgram(chance)
    this.startApplication()
  }

  startApplication(): void {
    this.#starts += 1
    const { program, history, notes, noteRecordings } = this
    const { recordings } = program
    const dictation = new FakeDictation(`/start-${this.#starts}`, program)
    program.events = dictation.runtime
    const writeText = dictation.desktop.clipboard.writeText
    dictation.desktop.clipboard.writeText = async text => {
      this.copied.push(text)
      await writeText(text)
    }
    const { runtime, settings } = dictation
    const hotkeys = createHotkeys({
      runtime,
      settings: { read: async () => settings },
    })
    const wishes: Feature = {
      name: 'wishes',
      host: {
        cancelSession: () => {
          const session = liveSession()
          // Cancelling a dictation that was already stopped must not lose its words: the user wanted the
          // text, and has just pressed one key too many.
          const { phase } = mainState.dictation ?? {}
          if (phase === 'stopping' || phase === 'cancelling' || session?.stopQueued) this.#hardlySpoken()
          else this.givenUp.add(session?.sessionId)
          return dictation.feature.host!.cancelSession!()
        },
      },
    }
    const search: Feature = {
      name: 'search',
      textDestination: {
        action: 'dealer',
        take: async ({ text, isCurrent, keepInHistory }) => {
          await pause(this.#chance(30_000, 20))
          if (isCurrent() && this.#chance(true, true, false)) this.searched.push(text)
          else await keepInHistory()
        },
      },
    }
    dictation.start(
      {
        createAsrSession: async () => {
          await pause(this.#chance(20, 3_000))
          if (this.#chance(true, true, true, false)) return dictation.collaborators.createAsrSession()
          throw new TypeError('fetch failed')
        },
        backend: {
          request: async () => {
            await pause(20)
            const said = program.sessions.findLast(({ isStopping }) => isStopping)?.words.join(' ')
            return this.#chance(
              Response.json({ text: `Fetched ${said}` }),
              new Response(null, { status: 503 }),
            )
          },
        },
        history: {
          append: entry => [...history.set(entry.sessionId, entry).values()],
          remove: id => (history.delete(id) ? [] : []),
          storedIds: () => [...history.keys()],
          updateAudioFlag: (id, hasAudio) => void history.set(id, { ...history.get(id)!, hasAudio }),
        },
        notes: {
          append: note => [...notes.set(note.sessionId, note).values()],
          storedIds: () => [...notes.keys()],
        },
        recordings: {
          hasRecording: id => recordings.get(id) === 'closed',
          deleteRecordingFile: id => recordings.get(id) === 'closed' && recordings.delete(id),
          promoteRecordingToNote: id =>
            recordings.get(id) === 'closed' && recordings.delete(id) && Boolean(noteRecordings.add(id)),
          rollbackPromotedNoteRecording: () => false,
          enforceStorageLimit: async () => {},
        },
      },
      [hotkeys.feature, wishes, search],
    )
    hotkeys.feature.start?.()
    runtime.on('asr-visible', () => {
      for (const word of mainState.activePartialText?.split(' ') ?? []) this.seen.add(word)
    })
    this.#dictation = dictation
    this.#features = [dictation.feature, hotkeys.feature]
  }

  readonly steps = {
    click: () => this.#press('dictation'),
    speak: () => this.program.speak(`word${++this.#words}.`),
    escape: () => this.#dictation.desktop.registeredShortcuts.get('Escape')?.(),
    'note key': () => this.program.keys.has('action-note') && this.#press('action-note'),
    'search key': () => this.program.keys.has('action-dealer') && this.#press('action-dealer'),
    'menu: stop': () => void stopSession('click').catch(() => {}),
    'menu: cancel': () => void cancelSession(),
    'microphone is lost': () => this.program.loseMicrophone(),
    'sign-in ends': () => {
      this.#hardlySpoken()
      void this.#dictation.feature.host!.cancelSession!({ keepsWords: true })
    },
    'line ends': () => this.program.hangUp(1000, ''),
    'line is lost': () => this.program.hangUp(1006, 'connection_lost'),
    'program dies': () => void this.#loseProgram(),
    'orphans are deleted': () => {
      const { recordings } = this.program
      for (const [id, state] of recordings) {
        const isOwned =
          this.history.has(id) || this.notes.has(id) || id === mainState.activeSession?.sessionId
        if (state === 'closed' && !isOwned) recordings.delete(id)
      }
    },
  }

  /** Kills the application and starts it again. */
  async crash(): Promise<void> {
    vi.clearAllTimers()
    for (const [file, content] of disk)
      disk.set(file.replace(/^.start-./, `/start-${this.#starts + 1}`), content)
    // Words of a dictation without a history entry needn't survive a crash as text: its recording is enough.
    for (const { id, words } of this.program.sessions) {
      if (!this.history.has(id)) for (const word of words) this.seen.delete(word)
    }
    const restarting = this.program.die(100, { isHeard: false })
    this.startApplication()
    for (const feature of this.#features) await feature.beforeWindows?.(this.#dictation.settings)
    await vi.advanceTimersByTimeAsync(200)
    await restarting
    await this.#programIsReady()
  }

  async settle(): Promise<void> {
    await vi.advanceTimersByTimeAsync(120_000)
    if (mainState.activeSession?.state === 'recording') this.steps.click()
    // Wait again: a click or the time limit may have stopped the dictation only just now.
    await vi.advanceTimersByTimeAsync(120_000)
  }

  /**
   * Lists what is wrong when nothing is running any more: resources that weren't released, and lost words.
   */
  faults(): string[] {
    const { activeSession, pendingHudSession, dictation } = mainState
    const isIdle = !activeSession || activeSession.state === 'idle-recovered'
    const rests = {
      'a dictation': !isIdle || pendingHudSession || dictation?.starting || dictation?.phase === 'stopping',
      'an open microphone': this.program.capturing,
      'a silent computer': this.program.isMuted,
      'Escape in the hands of the application': this.#dictation.desktop.registeredShortcuts.size,
      'arrow keys in the hands of the application': [...this.program.keys].some(id =>
        id.startsWith('action-'),
      ),
      'a machine kept awake': mainState.powerSaveBlockerId !== null,
    }
    return [
      ...Object.entries(rests).flatMap(([name, isLeft]) => (isLeft ? [name] : [])),
      ...this.program.sessions.flatMap(session => this.#lostOf(session)),
    ]
  }

  #lostOf({ id, words, wasHeard, recordedMs }: SimulatedProgram['sessions'][number]): string[] {
    // A recording of less than two seconds that the back end never heard contains hardly any words, and may
    // be lost.
    if (this.givenUp.has(id) || (!wasHeard && recordedMs < 2_000)) return []
    const entry = this.history.get(id)
    const note = this.notes.get(id)
    const isHeard = entry?.hasAudio && this.program.recordings.get(id) === 'closed'
    const texts = [entry, note].flatMap(kept => (kept ? [kept.rawText, kept.finalText] : []))
    const everywhere = [...texts, ...this.copied, ...this.searched, ...this.program.inserted].join(' ')
    const isKept = (word: string) =>
      everywhere.includes(word) || ((isHeard || this.withoutSound.has(id)) && !this.seen.has(word))
    const lost = words
      .slice(0, this.withoutSound.get(id))
      .filter(word => !isKept(word))
      .map(word => `lost: ${word} of ${id}`)
    const isSilent = entry?.hasAudio && !isHeard
    return isSilent ? [...lost, `no sound for the entry of ${id}`] : lost
  }

  /**
   * Called when a dictation is cancelled but its words are kept. In its first two seconds the recording isn't
   * kept, so words that haven't been shown yet are lost, and so are words spoken while the microphone closes.
   */
  #hardlySpoken(): void {
    const latest = this.program.sessions.at(-1)
    if (!latest || this.withoutSound.has(latest.id) || Date.now() - latest.startedAt >= 2_000) return
    this.withoutSound.set(latest.id, latest.words.length)
  }

  #press(id: string): void {
    const { runtime } = this.#dictation
    runtime.emit('hotkey-pressed', { id })
    runtime.emit('hotkey-released', { id, durationMs: 90, releasedAt: Date.now() })
  }

  async #loseProgram(): Promise<void> {
    if (!this.program.isReady) return
    const restarting = this.program.die(this.#chance(500, 5_000))
    for (const feature of this.#features) void feature.runtimeLost?.({ willRestart: true })
    await restarting
    await this.#programIsReady()
  }

  async #programIsReady(): Promise<void> {
    const { runtime } = this.#dictation
    runtime.emit('ready', runtime.getStatus())
    for (const feature of this.#features) await feature.runtimeReady?.()
  }
}

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

const anyStep = fc.oneof(
  { weight: 4, arbitrary: fc.constant('speak' as const) },
  { weight: 2, arbitrary: fc.constant('click' as const) },
  {
    weight: 3,
    arbitrary: fc.constantFrom<keyof World['steps']>(
      'escape',
      'note key',
      'search key',
      'menu: stop',
      'menu: cancel',
      'microphone is lost',
      'sign-in ends',
      'line ends',
      'line is lost',
      'program dies',
      'orphans are deleted',
    ),
  },
)
const anyWait = fc.constantFrom(100, 0, 20, 700, 3_000, 11_000)

test.each([
  ['the user goes on', false],
  ['the application is killed', true],
])('after random failures no word is lost and every resource is released: %s', async (_, isKilled) => {
  const runs = fc.asyncProperty(
    fc.array(fc.tuple(anyStep, anyWait), { maxLength: 20 }),
    // Numbers that decide what happens at each random choice. Most are 0, which stands for success: otherwise
    // few dictations would get as far as a word.
    fc.array(fc.oneof(fc.constant(0), fc.nat(60)), { minLength: 1, maxLength: 30 }),
    async (steps, luck) => {
      let drawn = 0
      const world = new World((...outcomes) => outcomes[luck[drawn++ % luck.length]! % outcomes.length]!)
      for (const [step, wait] of [['click', 100], ['speak', 100], ...steps] as const) {
        world.steps[step]()
        await vi.advanceTimersByTimeAsync(wait)
      }
      if (isKilled) await world.crash()
      await world.settle()
      expect(world.faults()).toEqual([])
    },
  )
  await fc.assert(runs, { numRuns: RUNS })
})
