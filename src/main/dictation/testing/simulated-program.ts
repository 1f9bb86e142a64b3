// A simulated runtime program for tests. It behaves like the real one, but delays and errors are random.
import type { RuntimeEvents } from '../../runtime/events'
import type { RuntimeAnswer, RuntimeCommand } from '../../runtime/program'
import { FakeProgram } from '../../runtime/testing/fake-program'

/** Picks one of the outcomes. The first is the one without problems. */
export type Chance = <Outcome>(...outcomes: Outcome[]) => Outcome

interface Session {
  id: string
  startedAt: number
  words: string[]
  isCapturing: boolean
  stream: 'none' | 'opening' | 'open' | 'over'
  /** True once the back end has been ready for sound. */
  wasHeard: boolean
  recordedMs: number
  isStopping: boolean
}

interface Failure {
  code: string
  message?: string
}

export class SimulatedProgram extends FakeProgram {
  events!: RuntimeEvents
  /** The recording files by session id. They survive a crash of the runtime program. */
  readonly recordings = new Map<string, 'open' | 'closed'>()
  /** All sessions, including those that have ended. */
  readonly sessions: Session[] = []
  readonly keys = new Set<string>()
  readonly inserted: string[] = []
  isMuted = false
  #running = new Map<string, Session>()
  #isStarting = false
  /** Rejects when the simulated runtime program crashes, unless the application has crashed with it. */
  #life!: Promise<never>
  #end!: (reason: Error) => void
  #restart = Promise.resolve()

  constructor(private readonly chance: Chance) {
    super()
    this.#live()
  }

  get capturing(): Session | undefined {
    return [...this.#running.values()].find(({ isCapturing }) => isCapturing)
  }

  override start(): Promise<void> {
    return this.#restart
  }

  /**
   * Simulates a crash. Resolves when the restarted program is ready. With `isHeard: false` the application
   * gets no error, as if it had crashed at the same time.
   */
  die(restartMs: number, { isHeard = true } = {}): Promise<void> {
    this.isReady = false
    if (isHeard) this.#end(new Error('socket hang up'))
    this.#running = new Map()
    this.#isStarting = false
    this.keys.clear()
    this.#restart = pause(restartMs).then(() => {
      for (const id of this.recordings.keys()) this.recordings.set(id, 'closed')
      this.#live()
    })
    return this.#restart
  }

  #live(): void {
    this.#life = new Promise((_, reject) => {
      this.#end = reject
    })
    this.#life.catch(() => {})
    this.isReady = true
  }

  speak(word: string): void {
    const session = this.capturing
    session?.words.push(word)
    if (session?.stream === 'open') this.#show(session)
  }

  /** Ends the speech stream of the session that is recording, as the back end can do. */
  hangUp(code: number, reason: string): void {
    const session = this.capturing
    if (session?.stream === 'open') this.#endStream(session, { code, reason }).catch(() => {})
  }

  /** Disconnects the microphone. What the user has said until then can still become text. */
  loseMicrophone(): void {
    const session = this.capturing
    if (!session) return
    this.#closeMicrophone(session).catch(() => {})
    this.#tellInterrupted(session, 'mic_not_found')
  }

  #tellInterrupted({ id: sessionId, words }: Session, reason: string): void {
    const finalText = words.join(' ')
    this.events.emit('session-streaming-ended', { sessionId, engine: 'online-asr', reason, finalText })
  }

  override async send({ path, body }: RuntimeCommand): Promise<RuntimeAnswer> {
    if (!this.isReady) throw new Error('connect ECONNREFUSED')
    const answering = this.#answer(path, (body ?? {}) as Record<string, string>)
    try {
      const answer = await Promise.race([answering, this.#life])
      return { status: 200, body: JSON.stringify(answer ?? {}) }
    } catch (failure) {
      if (failure instanceof Error) throw failure
      return { status: 409, body: JSON.stringify(failure) }
    }
  }

  async #answer(path: string, body: Record<string, string>): Promise<unknown> {
    const [, , id = '', command] = path.split('/')
    if (path === '/sessions/start') return this.#start()
    if (path.startsWith('/sessions/')) return this.#answerFor(this.#running.get(id), id, command!)
    switch (path) {
      case '/hotkeys/register':
        this.keys.add(body.id!)
        return { ok: true, id: body.id, accelerator: body.accelerator }
      case '/hotkeys/unregister':
        return { ok: true, removed: this.keys.delete(body.id!) }
      case '/system-audio/mute':
        await this.#pause(this.chance(5, 500))
        this.isMuted = true
        return {
          result: 'muted',
          record: { device_uid: 'speaker', method: 'mute', previous_volume: null },
        }
      case '/system-audio/restore':
        this.isMuted = false
        return { result: 'restored' }
      case '/selection/read':
        return this.chance(
          { text: '', isEmpty: true, sourceApp: '', focusSnapshot: '' },
          { text: 'selected', isEmpty: false, sourceApp: 'Editor', focusSnapshot: 'there' },
        )
      case '/targets/active':
        return { processName: 'Editor' }
      case '/insert':
        await this.#pause(this.chance(20, 2_000))
        if (!this.chance(true, true, false)) return { ok: false }
        this.inserted.push(body.text!)
        return { ok: true, target: { processName: 'Editor' } }
      default:
        return {}
    }
  }

  async #start(): Promise<object> {
    if (this.#isStarting || this.capturing) throw failure('mic_busy', 'microphone capture is already active')
    this.#isStarting = true
    const running = this.#running
    await this.#pause(this.chance(10, 10, 600, 12_000))
    if (running !== this.#running) return {}
    this.#isStarting = false
    if (!this.chance(true, true, true, true, false)) throw failure('mic_silent', 'not delivering audio')
    const session: Session = {
      id: `session-${this.sessions.length + 1}`,
      startedAt: Date.now(),
      words: [],
      isCapturing: true,
      stream: 'none',
      wasHeard: false,
      recordedMs: 0,
      isStopping: false,
    }
    this.sessions.push(session)
    running.set(session.id, session)
    this.recordings.set(session.id, 'open')
    return {
      sessionId: session.id,
      startedAt: new Date().toISOString(),
      platform: 'unknown',
      targetApp: 'Editor',
      audioDeviceId: 'default',
      mode: 'both',
      trigger: 'click',
      state: 'starting',
      purpose: 'dictation',
      action: 'insert',
    }
  }

  async #answerFor(session: Session | undefined, id: string, command: string): Promise<unknown> {
    if (command === 'cancel') return session && this.#cancel(session)
    if (!session) throw failure('asr_session_missing')
    if (command === 'online-asr') return this.#attach(session)
    if (command === 'release-capture') {
      if (!this.chance(true, true, true, true, false)) throw failure('busy')
      await this.#closeMicrophone(session)
      return { captureStopped: true }
    }
    if (command !== 'stop') return {}
    try {
      return await this.#stop(session)
    } finally {
      this.#running.delete(id)
    }
  }

  #attach(session: Session): object {
    session.stream = 'opening'
    const [wait, code] = this.chance([30, 0], [30, 0], [1_500, 0], [200, 4409], [60_000, 0])
    const opening = pause(wait).then(async () => {
      if (!this.#isRunning(session) || session.stream === 'over') return
      if (code) return this.#endStream(session, { code, reason: '' })
      session.stream = 'open'
      session.wasHeard = true
      const now = Date.now()
      const { id: sessionId } = session
      this.events.emit('asr-ready', { sessionId, wsConnectedAt: now, startFrameSentAt: now, readyAt: now })
      if (session.words.length) this.#show(session)
    })
    opening.catch(() => {})
    return { warmAdopted: false, warmServerReady: false }
  }

  #show({ id: sessionId, words }: Session): void {
    const visibleText = words.join(' ')
    this.events.emit('asr-visible', { sessionId, visibleText, partialText: '', committedText: visibleText })
  }

  async #closeMicrophone(session: Session): Promise<void> {
    if (!session.isCapturing) return
    await this.#pause(this.chance(5, 300))
    if (!this.#isRunning(session)) return
    if (session.isCapturing) this.events.emit('capture-stopped', { sessionId: session.id })
    session.isCapturing = false
    session.recordedMs = Date.now() - session.startedAt
    this.recordings.set(session.id, 'closed')
  }

  async #endStream(session: Session, close: { code: number; reason: string }): Promise<void> {
    const { id: sessionId } = session
    session.stream = 'over'
    if (!session.isStopping) {
      await this.#closeMicrophone(session)
      if (!this.#isRunning(session)) return
      this.#tellInterrupted(session, close.reason)
    }
    this.events.emit('ws-close', { sessionId, ...close } as never)
  }

  async #stop(session: Session): Promise<object> {
    const { id: sessionId, words } = session
    session.isStopping = true
    await this.#closeMicrophone(session)
    if (session.stream !== 'open') throw failure('connection_error')
    this.events.emit('stop-sent', { sessionId, sentAt: Date.now() })
    await this.#pause(this.chance(50, 4_000))
    if (!this.#isRunning(session)) return {}
    const rawText = words.join(' ')
    const answer = { sessionId, rawText, finalText: rawText, audioActivityDetected: words.length > 0 }
    switch (this.chance('polished', 'polished', 'unpolished', 'not understood', 'lost')) {
      case 'polished':
        if (rawText) this.events.emit('polish-done', { sessionId, fullText: `Polished ${rawText}` } as never)
        break
      case 'unpolished':
        this.events.emit('polish-error', { sessionId, message: 'busy', code: 'upstream_error' })
        break
      case 'not understood':
        answer.rawText = ''
        break
      case 'lost':
        await this.#endStream(session, { code: 1006, reason: 'connection_lost' })
        throw failure('connection_lost')
    }
    await this.#endStream(session, { code: 1000, reason: '' })
    return answer
  }

  /** Waits, or rejects when the runtime program crashes meanwhile: the interrupted step must not go on. */
  #pause(milliseconds: number): Promise<void> {
    return Promise.race([pause(milliseconds), this.#life])
  }

  async #cancel(session: Session): Promise<void> {
    const hasEnded = session.stream === 'over' && !session.isCapturing
    session.isStopping = true
    await this.#closeMicrophone(session)
    if (this.#isRunning(session) && !hasEnded) this.recordings.delete(session.id)
    this.#running.delete(session.id)
  }

  /** Whether the session is running. False for all sessions from before a crash. */
  #isRunning({ id }: Session): boolean {
    return this.#running.has(id)
  }
}

const pause = (milliseconds: number) => new Promise<void>(resolve => setTimeout(resolve, milliseconds))

const failure = (code: string, message = ''): Failure => ({ code, message })
