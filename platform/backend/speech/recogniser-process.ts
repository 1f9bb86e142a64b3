import { type ChildProcess, fork } from 'node:child_process'
import { reportFailure } from '../failures'
import { Refusal } from '../http/refusal'
import type { Hearing, Recogniser, SpeechEvents } from './recogniser'
import type { FromRecogniser, ToRecogniser } from './recogniser/messages'

type Speaker = {
  events: SpeechEvents
  child: ChildProcess
  /** All messages of this dictation, in case a new process has to recognise it again. */
  messages: ToRecogniser[]
  sent: number
  taken: number
  isReadAgain: boolean
  sentences: number
  /**
   * Number of sentences to skip while the dictation is recognised again, because they were delivered the
   * first time.
   */
  knownSentences: number
  isAwaited: boolean
  done(): void
  fail(error: Error): void
}

/**
 * A speech stream that is opened within this time after the last one only replaces that one, which the
 * application keeps ready for the next dictation. So no speech model is loaded for it.
 */
const RENEWAL_MS = 3 * 60_000
/**
 * A process that sends nothing for this long while a user waits for the text is killed. On a busy computer, a
 * long sentence takes a few seconds; after 30 seconds the runtime program gives up.
 */
const LONGEST_SILENCE_MS = 12_000

/**
 * Number of messages that are sent before the process has handled them: about ten seconds of sound. A
 * recording arrives all at once, and a dictation that runs meanwhile mustn't wait for all of it.
 */
const SENT_AHEAD = 50

/**
 * Recognises speech with one speech model, in a process of its own, which exits after some time without
 * dictations to free its memory. If it crashes or hangs during a dictation, a new process recognises that
 * dictation again.
 */
export class RecogniserProcess implements Recogniser {
  private child: ChildProcess | null = null
  private lastLoaded: ChildProcess | null = null
  private readonly speakers = new Map<number, Speaker>()
  private lastSpeaker = 0
  private lastExpected = Number.NEGATIVE_INFINITY
  private release: NodeJS.Timeout | undefined
  private silence: NodeJS.Timeout | undefined

  /** If `modelFolder` is empty, the process uses the English model that comes with the application. */
  constructor(
    private readonly program: string,
    private readonly modelFolder: string,
    private readonly keptMs: number,
    private readonly longestSilenceMs = LONGEST_SILENCE_MS,
  ) {}

  /**
   * Loads the speech model for a dictation that may start soon. Loads nothing when the application only
   * replaces the speech stream that it keeps ready: the user may have left the computer.
   */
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
      const progress = {
        sent: 0,
        taken: 0,
        isReadAgain: false,
        sentences: 0,
        knownSentences: 0,
        isAwaited: false,
      }
      this.speakers.set(id, { events, child, messages: [], ...progress, done, fail })
    }).finally(() => {
      this.speakers.delete(id)
      this.expectAnswer()
      this.releaseLater()
    })
    // Prevents an unhandled rejection: the recognition may fail long before `finish` returns its result.
    understood.catch(() => {})
    const tell = (message: ToRecogniser) => {
      const speaker = this.speakers.get(id)
      if (!speaker) return
      speaker.messages.push(message)
      sendNext(speaker)
    }
    return {
      hear: sound => tell({ speaker: id, sound }),
      finish: () => {
        tell({ speaker: id, ends: 'finished' })
        const speaker = this.speakers.get(id)
        if (speaker) speaker.isAwaited = true
        this.expectAnswer()
        return understood
      },
      stop: () => {
        const speaker = this.speakers.get(id)
        if (!speaker) return
        send(speaker.child, { speaker: id, ends: 'stopped' })
        speaker.done()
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

  /**
   * Kills the process if it sends nothing for too long while a user waits for the text. The limit doesn't
   * apply while the model is loading.
   */
  private expectAnswer(): void {
    clearTimeout(this.silence)
    if (this.lastLoaded !== this.child) return
    if (![...this.speakers.values()].some(({ isAwaited }) => isAwaited)) return
    this.silence = setTimeout(() => this.child?.kill('SIGKILL'), this.longestSilenceMs).unref()
  }

  private load(): ChildProcess {
    if (this.child) return this.child
    const child = fork(this.program, [this.modelFolder], {
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    })
    this.child = child

    let lastWords = ''
    child.stderr?.on('data', words => {
      lastWords = (lastWords + words).slice(-2000)
    })
    child.on('message', (message: FromRecogniser) => {
      if (message === 'loaded') this.lastLoaded = child
      else this.pass(message)
      this.expectAnswer()
    })
    const end = (failure: Error) => {
      const isLoaded = this.lastLoaded === child
      const isClosed = this.child !== child
      if (!isClosed) {
        this.child = null
        reportFailure('the speech recogniser has ended', failure)
      }
      const code = isLoaded ? 'server_error' : 'speech_unavailable'
      const reason = new Refusal(503, code, 'The speech recogniser has ended.')
      for (const speaker of this.speakers.values()) {
        if (speaker.child !== child) continue
        if (isLoaded && !isClosed && !speaker.isReadAgain) this.readAgain(speaker)
        else speaker.fail(reason)
      }
    }
    child
      .once('error', end)
      .once('close', (code, signal) =>
        end(Object.assign(new Error(), { code: signal ?? code, stack: lastWords })),
      )
    return child
  }

  private readAgain(speaker: Speaker): void {
    speaker.isReadAgain = true
    speaker.knownSentences = speaker.sentences
    speaker.child = this.load()
    speaker.sent = 0
    speaker.taken = 0
    sendNext(speaker)
    this.expectAnswer()
  }

  private pass(message: Exclude<FromRecogniser, 'loaded'>): void {
    const speaker = this.speakers.get(message.speaker)
    if (!speaker) return
    if ('done' in message) speaker.done()
    else if ('taken' in message) {
      speaker.taken = message.taken
      sendNext(speaker)
    } else if (speaker.knownSentences > 0) speaker.knownSentences -= 'final' in message ? 1 : 0
    else if ('partial' in message) speaker.events.partial(message.partial)
    else {
      speaker.sentences++
      speaker.events.final(message.final)
    }
  }
}

function sendNext(speaker: Speaker): void {
  const { messages, taken, child } = speaker
  const next = messages.slice(speaker.sent, taken + SENT_AHEAD)
  speaker.sent += next.length
  for (const message of next) send(child, message)
}

function send(child: ChildProcess, message: ToRecogniser): void {
  if (child.connected) child.send(message, () => {})
}
