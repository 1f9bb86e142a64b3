import { type ChildProcess, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { isDeepStrictEqual } from 'node:util'
import { log } from '../diagnostics'
import { RuntimeFailure } from '../failure'
import { describeServer, listSources, soundEnvironment } from './sound-server'

export interface AudioDevice {
  id: string
  name: string
  isDefault: boolean
}

/** Id that stands for the default microphone. */
export const DEFAULT_DEVICE = 'default'

/**
 * Events of the sound server that may change the list of microphones: one was added or removed, or another
 * one became the default. Volumes and single recordings don't matter here.
 */
const RELEVANT_CHANGE = /Event '(new|remove)' on source #|Event 'change' on server/

const FIRST_RETRY_MS = 2_000
const LAST_RETRY_MS = 60_000

/**
 * The list of microphones. It is cached while the sound server reports changes, so that a dictation can start
 * without requesting it.
 */
export class InputDevices {
  readonly #onChange: () => void
  readonly #unplugged = new Set<string>()
  #watcher: ChildProcess | null = null
  #retry: NodeJS.Timeout | null = null
  #closed = false
  #known: Promise<AudioDevice[]> | null = null
  /** The microphones at the last check for changes; `null` before the first one. */
  #lastDevices: AudioDevice[] | null = null

  constructor(onChange: () => void) {
    this.#onChange = onChange
  }

  watch(): void {
    this.#follow(FIRST_RETRY_MS)
    void this.#tellChange()
  }

  close(): void {
    this.#closed = true
    if (this.#retry) clearTimeout(this.#retry)
    this.#watcher?.kill()
  }

  async list(): Promise<AudioDevice[]> {
    const asked = this.#known ?? this.#ask()
    return (await asked).filter(device => !this.#unplugged.has(device.id))
  }

  /** Returns the sound server's name of the microphone with this id. Throws when it isn't available. */
  async find(id: string): Promise<string> {
    const devices = await this.list()
    if (id !== DEFAULT_DEVICE) {
      if (devices.some(device => device.id === id)) return id
      throw new RuntimeFailure('mic_not_found', `The input device ${id} is not available`, CONFIG)
    }
    const chosen = devices.find(device => device.isDefault) ?? devices[0]
    if (chosen) return chosen.id
    throw new RuntimeFailure('mic_not_found', 'There is no default input device', CONFIG)
  }

  /** For tests: acts as if the microphone was unplugged, or plugged in again. */
  setPlugged(id: string, plugged: boolean): void {
    if (plugged) this.#unplugged.delete(id)
    else this.#unplugged.add(id)
    void this.#tellChange()
  }

  /** Requests the list of microphones from the sound server. Cached only while changes are being reported. */
  #ask(): Promise<AudioDevice[]> {
    const asked = Promise.all([listSources(), describeServer()]).then(([sources, server]) =>
      // Leaves out monitors: these sources record what plays on a speaker, not a microphone.
      sources
        .filter(({ isMonitor }) => !isMonitor)
        .map(({ name, description }) => ({
          id: name,
          name: description,
          isDefault: name === server.default_source_name,
        })),
    )
    if (!this.#watcher) return asked
    this.#known = asked
    asked.catch(() => this.#forget(asked))
    return asked
  }

  #forget(asked: Promise<AudioDevice[]> | null): void {
    if (this.#known === asked) this.#known = null
  }

  #follow(retryMs: number): void {
    if (this.#closed) return
    const watcher = spawn('pactl', ['subscribe'], {
      env: soundEnvironment,
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    this.#watcher = watcher
    const startedAt = Date.now()
    createInterface(watcher.stdout).on('line', line => {
      if (!RELEVANT_CHANGE.test(line)) return
      this.#forget(this.#known)
      void this.#tellChange()
    })
    const ended = () => {
      if (this.#watcher !== watcher) return
      this.#watcher = null
      this.#forget(this.#known)
      if (this.#closed) return
      log('the sound server does not answer')
      void this.#tellChange()
      const lasted = Date.now() - startedAt > LAST_RETRY_MS
      const wait = lasted ? FIRST_RETRY_MS : retryMs
      this.#retry = setTimeout(() => this.#reconnect(Math.min(wait * 2, LAST_RETRY_MS)), wait)
    }
    watcher.once('error', ended)
    watcher.once('close', ended)
  }

  #reconnect(retryMs: number): void {
    this.#follow(retryMs)
    void this.#tellChange()
  }

  async #tellChange(): Promise<void> {
    const devices = await this.list().catch(() => [])
    const isNews = this.#lastDevices !== null && !isDeepStrictEqual(devices, this.#lastDevices)
    this.#lastDevices = devices
    if (isNews && !this.#closed) this.#onChange()
  }
}

const CONFIG = { category: 'config' }
