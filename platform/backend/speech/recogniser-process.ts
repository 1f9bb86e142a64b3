import { type ChildProcess, fork } from 'node:child_process'
import { Refusal } from '../http/refusal'
import type { Hearing, Recogniser, SpeechEvents } from './recogniser'
import type { FromRecogniser, ToRecogniser } from './recogniser/messages'

type Speaker = { events: SpeechEvents; child: ChildProcess; done(): void; fail(error: Error): void }

/** The application keeps a stream ready by opening a new one within this time. */
const RENEWAL_MS = 3 * 60_000

/**
 * Understands one language in a process of its own, which gives its memory back when nobody has dictated for a while.
 */
export class RecogniserProcess implements Recogniser {
  private child: ChildProcess | null = null
  private readonly speakers = new Map<number, Speaker>()
  private lastSpeaker = 0
  private lastExpected = Number.NEGATIVE_INFINITY
  private release: NodeJS.Timeout | undefined

  /** Without a folder it has the model that comes with the program. */
  constructor(
    private readonly program: string,
    private readonly modelFolder: string,
    private readonly keptMs: number,
  ) {}

  /** That a stream is kept ready for somebody doesn't mean that they are still there. */
  expectSpeech(): void {
    const isRenewal = performance.now() - this.lastExpected < RENEWAL_MS
    this.lastExpected = performance.now()
    if (isRenewal) return
    this.load()
    this.releaseLater()
  }

  listen(events: SpeechEvents): Hearing {
    const id = ++this.lastSpeaker
    const child = this.load()
    clearTimeout(this.release)
    const understood = new Promise<void>((done, fail) => {
      this.speakers.set(id, { events, child, done, fail })
    }).finally(() => {
      this.speakers.delete(id)
      this.releaseLater()
    })
    // It may fail long before anybody asks.
    understood.catch(() => {})
    const tell = (message: ToRecogniser) => {
      if (this.speakers.has(id) && child.connected) child.send(message, () => {})
    }
    return {
      hear: sound => tell({ speaker: id, sound }),
      finish() {
        tell({ speaker: id, ends: 'finished' })
        return understood
      },
      stop: () => {
        tell({ speaker: id, ends: 'stopped' })
        this.speakers.get(id)?.done()
      },
    }
  }

  close(): void {
    clearTimeout(this.release)
    this.child?.kill('SIGKILL')
    this.child = null
  }

  private releaseLater(): void {
    clearTimeout(this.release)
    if (this.speakers.size > 0) return
    this.release = setTimeout(() => this.close(), this.keptMs).unref()
  }

  private load(): ChildProcess {
    if (this.child) return this.child
    const child = fork(this.program, [this.modelFolder], {
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    })
    this.child = child

    let isLoaded = false
    let lastWords = ''
    child.stderr?.on('data', words => {
      lastWords = (lastWords + words).slice(-2000)
    })
    child.on('message', (message: FromRecogniser) => {
      if (message === 'loaded') isLoaded = true
      else this.pass(message)
    })
    const end = () => {
      if (this.child === child) this.child = null
      if (!child.killed) console.error('[nuv-backend] The speech recogniser has ended.', lastWords)
      const code = isLoaded ? 'server_error' : 'speech_unavailable'
      const reason = new Refusal(503, code, 'The speech recogniser has ended.')
      for (const speaker of this.speakers.values()) if (speaker.child === child) speaker.fail(reason)
    }
    child.once('error', end).once('close', end)
    return child
  }

  private pass(message: Exclude<FromRecogniser, 'loaded'>): void {
    const speaker = this.speakers.get(message.speaker)
    if (!speaker) return
    if ('partial' in message) speaker.events.partial(message.partial)
    else if ('final' in message) speaker.events.final(message.final)
    else speaker.done()
  }
}
