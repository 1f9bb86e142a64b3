import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { getDesktopApi } from '../../base/bridge/desktop-api'
import { registerDraftFlusher } from '../../base/bridge/draft-flushers'
import { isEmptyNote } from '../../note-text/plain-text'
import { whenNotTyping } from './when-not-typing'

/** The unsaved text of a note, or "clean" when everything is saved. */
export type NoteSaveSession = { kind: 'clean' } | UnsavedNoteText

export type UnsavedNoteText =
  /** Text from the editor. `readHtml` converts it only when needed, since a long note takes a while. */
  | { kind: 'html-dirty'; readHtml: () => string }
  /** Text written as Markdown. Here `readHtml` may throw. */
  | { kind: 'source-dirty'; markdown: string; readHtml: () => string }

export type NoteSaveStatus = 'saved' | 'dirty' | 'saving'

export type SaveResolution = { ok: true; html: string } | { ok: false; reason: UnreadableReason }
export type UnreadableReason = 'parse-error' | 'empty-collapse'

/** Problems with saving that the user is told about, in addition to the status. */
export type NoteSaveProblem =
  /** The first attempt to save has failed, and is retried. */
  | 'retrying'
  /** All quick retries have failed: the user has to help. */
  | 'failed'
  /** The Markdown can't be converted to a note. */
  | 'unreadable'

export const NOTE_SAVE_DELAY_MS = 1000
export const NOTE_SAVE_RETRY_DELAYS_MS = [1000, 2000, 4000]
/** Interval of all further retries: the disk may have space again while the user is elsewhere. */
const PATIENT_RETRY_DELAY_MS = 30_000

type WriteNote = (note: { sessionId: string; finalText: string }) => Promise<unknown>
type WhenIdle = (run: () => void) => void

interface Waiter {
  resolve: () => void
  reject: (error: unknown) => void
  /** Whether `reject` is called at the first failed attempt to save, not after the last quick retry. */
  failsFast: boolean
}

interface Draft {
  text: UnsavedNoteText
  failures: number
  /** The note was deleted for good, or can't be reached because demo mode has started or ended. */
  isWithoutNote: boolean
  waiters: Waiter[]
}

/**
 * Keeps the newest unsaved text of each note until it is on the disk. Each note has only one write at a time,
 * so that an older text never overwrites a newer one.
 */
export class NoteSaveQueue {
  readonly #write: WriteNote
  readonly #whenIdle: WhenIdle
  readonly #drafts = new Map<string, Draft>()
  readonly #writing = new Set<string>()
  readonly #timers = new Map<string, { timer: ReturnType<typeof setTimeout>; dueAt: number }>()
  readonly #statusListeners = new Set<() => void>()
  readonly #problemListeners = new Set<(problem: NoteSaveProblem) => void>()

  /** `whenIdle` delays writes until the page is idle: sending a long text takes longer than a frame. */
  constructor(write: WriteNote, whenIdle: WhenIdle = run => run()) {
    this.#write = write
    this.#whenIdle = whenIdle
  }

  subscribeStatus = (listener: () => void): (() => void) => {
    this.#statusListeners.add(listener)
    return () => void this.#statusListeners.delete(listener)
  }

  onProblem(listener: (problem: NoteSaveProblem) => void): () => void {
    this.#problemListeners.add(listener)
    return () => void this.#problemListeners.delete(listener)
  }

  /** "saved" means that the newest text is on the disk. */
  getStatus(sessionId: string): NoteSaveStatus {
    if (this.#writing.has(sessionId)) return 'saving'
    return this.#drafts.has(sessionId) ? 'dirty' : 'saved'
  }

  getSession(sessionId: string): NoteSaveSession {
    return this.#drafts.get(sessionId)?.text ?? { kind: 'clean' }
  }

  /** Takes over a changed text. It is written a second after the first unsaved change. */
  stage(sessionId: string, text: UnsavedNoteText): void {
    const replaced = this.#drafts.get(sessionId)
    this.#drafts.set(sessionId, {
      text,
      failures: replaced?.failures ?? 0,
      isWithoutNote: false,
      waiters: replaced?.waiters ?? [],
    })
    this.#writeWithin(NOTE_SAVE_DELAY_MS, sessionId)
    this.#tellStatus()
  }

  /**
   * Writes the text of a note now. Resolves when it is on the disk, including changes made meanwhile. Rejects
   * when it can't be written or its Markdown can't be converted (the message is an `UnreadableReason` then).
   * The text stays in the queue.
   */
  flush(sessionId: string, { failsFast = false } = {}): Promise<void> {
    const draft = this.#drafts.get(sessionId)
    if (!draft) return Promise.resolve()
    return new Promise((resolve, reject) => {
      draft.waiters.push({ resolve, reject, failsFast })
      void this.#writeNow(sessionId)
    })
  }

  /** Writes all unsaved texts now, also those that have failed before. Texts that fail again stay. */
  async resume(): Promise<void> {
    await Promise.allSettled([...this.#drafts.keys()].map(sessionId => this.flush(sessionId)))
  }

  /**
   * Writes all unsaved texts before the page ends. Markdown that can't be converted is saved as a code block.
   * Tries each text once, and rejects with the first failure. Texts whose notes are missing don't count.
   */
  async flushAll(): Promise<void> {
    for (const [sessionId, { text }] of this.#drafts) {
      if (text.kind === 'source-dirty' && !resolveSaveSessionHtml(text).ok) {
        this.stage(sessionId, { kind: 'html-dirty', readHtml: () => markdownAsCode(text.markdown) })
      }
    }
    const outcomes = await Promise.allSettled(
      [...this.#drafts.keys()].map(id => this.flush(id, { failsFast: true })),
    )
    const failures = outcomes.flatMap(outcome => (outcome.status === 'rejected' ? [outcome.reason] : []))
    const unsaved = failures.filter(error => !isNoteMissing(error))
    if (unsaved.length > 0) throw unsaved[0]
    if ([...this.#drafts.values()].some(draft => !draft.isWithoutNote)) await this.flushAll()
  }

  async #writeNow(sessionId: string): Promise<void> {
    const draft = this.#drafts.get(sessionId)
    if (!draft || this.#writing.has(sessionId)) return
    this.#stopTimer(sessionId)
    const text = resolveSaveSessionHtml(draft.text)
    if (!text.ok) {
      if (draft.waiters.length === 0) this.#tellProblem('unreadable')
      return rejectWaiters(draft, new Error(text.reason))
    }

    this.#writing.add(sessionId)
    this.#tellStatus()
    const failure = await this.#write({ sessionId, finalText: text.html }).then(
      () => null,
      error => ({ error }),
    )
    this.#writing.delete(sessionId)
    const newest = this.#drafts.get(sessionId)
    if (newest !== draft) {
      // The text has changed during the write. Write it now if a caller waits for it, or its delay is over.
      if (newest?.waiters.length || !this.#timers.has(sessionId)) void this.#writeNow(sessionId)
    } else if (failure) {
      this.#keepForLater(sessionId, draft, failure.error)
    } else {
      this.#drafts.delete(sessionId)
      for (const { resolve } of draft.waiters) resolve()
    }
    this.#tellStatus()
  }

  #keepForLater(sessionId: string, draft: Draft, error: unknown): void {
    draft.isWithoutNote = isNoteMissing(error)
    const retryDelay = draft.isWithoutNote ? undefined : NOTE_SAVE_RETRY_DELAYS_MS[draft.failures]
    rejectWaiters(draft, error, ({ failsFast }) => failsFast || retryDelay === undefined)
    if (draft.isWithoutNote) return
    draft.failures += 1
    this.#writeWithin(retryDelay ?? PATIENT_RETRY_DELAY_MS, sessionId)
    if (draft.failures === 1) this.#tellProblem('retrying')
    if (draft.failures === NOTE_SAVE_RETRY_DELAYS_MS.length + 1) this.#tellProblem('failed')
  }

  #writeWithin(delay: number, sessionId: string): void {
    const dueAt = Date.now() + delay
    if ((this.#timers.get(sessionId)?.dueAt ?? Number.POSITIVE_INFINITY) <= dueAt) return
    this.#stopTimer(sessionId)
    const write = () => {
      // Does nothing if a flush has written the text while this waited for the user to stop typing.
      if (this.#timers.get(sessionId)?.timer !== timer) return
      this.#timers.delete(sessionId)
      void this.#writeNow(sessionId)
    }
    const timer = setTimeout(() => this.#whenIdle(write), delay)
    this.#timers.set(sessionId, { timer, dueAt })
  }

  #stopTimer(sessionId: string): void {
    clearTimeout(this.#timers.get(sessionId)?.timer)
    this.#timers.delete(sessionId)
  }

  #tellStatus(): void {
    for (const listener of this.#statusListeners) listener()
  }

  #tellProblem(problem: NoteSaveProblem): void {
    for (const listener of this.#problemListeners) listener(problem)
  }
}

function rejectWaiters(draft: Draft, error: unknown, isMeant = (_waiter: Waiter) => true): void {
  for (const { reject } of draft.waiters.filter(isMeant)) reject(error)
  draft.waiters = draft.waiters.filter(waiter => !isMeant(waiter))
}

function isNoteMissing(error: unknown): boolean {
  return error instanceof Error && error.message.includes(NOTE_NOT_FOUND)
}

function markdownAsCode(markdown: string): string {
  const escaped = markdown.replace(/&/g, '&amp;').replace(/</g, '&lt;')
  return `<pre><code class="language-markdown">${escaped}</code></pre>`
}

/**
 * Converts an unsaved text to note HTML. Refuses Markdown that can't be parsed or that leaves nothing, such
 * as a lone comment.
 */
export function resolveSaveSessionHtml(session: NoteSaveSession): SaveResolution {
  if (session.kind === 'clean') return { ok: true, html: '' }
  if (session.kind === 'html-dirty') return { ok: true, html: session.readHtml() }
  try {
    const html = session.readHtml()
    const isEmptied = session.markdown.trim() !== '' && isEmptyNote(html)
    return isEmptied ? { ok: false, reason: 'empty-collapse' } : { ok: true, html }
  } catch {
    return { ok: false, reason: 'parse-error' }
  }
}

let queue: NoteSaveQueue | undefined

/** The page's save queue. It runs on behind other screens, and saves everything before the page ends. */
export function getNoteSaveQueue(): NoteSaveQueue {
  if (!queue) {
    const created = new NoteSaveQueue(note => getDesktopApi()!.updateNoteText(note), whenNotTyping(window))
    registerDraftFlusher(isPageEnding => (isPageEnding ? created.flushAll() : created.resume()))
    addEventListener('beforeunload', () => void created.flushAll().catch(() => {}))
    queue = created
  }
  return queue
}
