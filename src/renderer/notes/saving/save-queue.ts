import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { getDesktopApi } from '../../base/bridge/desktop-api'
import { registerDraftFlusher } from '../../base/bridge/draft-flushers'
import { isEmptyNote } from '../../note-text/plain-text'
import { waitForWords } from './between-words'

/** What the user has changed in a note and nobody has written yet. */
export type NoteSaveSession = { kind: 'clean' } | UnsavedNoteText

export type UnsavedNoteText =
  /** The note HTML is made when it is first asked for, since a long note takes a while. */
  | { kind: 'html-dirty'; readHtml: () => string }
  /** Here making it may fail, too. */
  | { kind: 'source-dirty'; markdown: string; readHtml: () => string }

export type NoteSaveStatus = 'saved' | 'dirty' | 'saving'

export type SaveResolution = { ok: true; html: string } | { ok: false; reason: UnreadableReason }
export type UnreadableReason = 'parse-error' | 'empty-collapse'

/** What the user should hear of, beside the status. */
export type NoteSaveProblem =
  /** It is tried again. */
  | 'retrying'
  /** It was tried often enough to need the user's help. */
  | 'failed'
  /** Its Markdown can't become a note. */
  | 'unreadable'

export const NOTE_SAVE_DELAY_MS = 1000
export const NOTE_SAVE_RETRY_DELAYS_MS = [1000, 2000, 4000]
/** From then on: the disk may have space again while the user is elsewhere. */
const PATIENT_RETRY_DELAY_MS = 30_000

type WriteNote = (note: { sessionId: string; finalText: string }) => Promise<unknown>
type WhenIdle = (run: () => void) => void

interface Waiter {
  resolve: () => void
  reject: (error: unknown) => void
  /** Hears of the first failure, while the others wait for what the next tries bring. */
  isInHurry: boolean
}

interface Draft {
  text: UnsavedNoteText
  failures: number
  /** Its note is in another workspace, or deleted for good. */
  isWithoutNote: boolean
  waiters: Waiter[]
}

/**
 * Keeps the newest unsaved text of each note until it is on the disk. One write of a note goes on at a time, so that
 * the newest text is written last.
 */
export class NoteSaveQueue {
  readonly #write: WriteNote
  readonly #whenIdle: WhenIdle
  readonly #drafts = new Map<string, Draft>()
  readonly #writing = new Set<string>()
  readonly #timers = new Map<string, { timer: ReturnType<typeof setTimeout>; dueAt: number }>()
  readonly #statusListeners = new Set<() => void>()
  readonly #problemListeners = new Set<(problem: NoteSaveProblem) => void>()

  /** Handing over a long text takes longer than a frame: whoever types must not wait for it. */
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

  /** Written soon after the first unsaved change, however many follow it. */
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
   * Settles when the note's text is on the disk, also what is typed meanwhile. Fails when it can't be written or, with
   * a reason of `SaveResolution`, can't be read; the text stays here then.
   */
  flush(sessionId: string, { isInHurry = false } = {}): Promise<void> {
    const draft = this.#drafts.get(sessionId)
    if (!draft) return Promise.resolve()
    return new Promise((resolve, reject) => {
      draft.waiters.push({ resolve, reject, isInHurry })
      void this.#writeNow(sessionId)
    })
  }

  /** Writes now what is not written yet, and tries again what could not be; what fails stays. */
  async resume(): Promise<void> {
    await Promise.allSettled([...this.#drafts.keys()].map(sessionId => this.flush(sessionId)))
  }

  /**
   * For when the page is about to end: Markdown that can't become a note is kept as code. Tries each note once, and then
   * fails with the first failure.
   */
  async flushAll(): Promise<void> {
    for (const [sessionId, { text }] of this.#drafts) {
      if (text.kind === 'source-dirty' && !resolveSaveSessionHtml(text).ok) {
        this.stage(sessionId, { kind: 'html-dirty', readHtml: () => markdownAsCode(text.markdown) })
      }
    }
    const outcomes = await Promise.allSettled(
      [...this.#drafts.keys()].map(id => this.flush(id, { isInHurry: true })),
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
      // Somebody waits for the newer text, or its time came while the older one was written.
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
    rejectWaiters(draft, error, ({ isInHurry }) => isInHurry || retryDelay === undefined)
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
      // Written meanwhile, because somebody could not wait.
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

/** Refuses Markdown that would empty the note, such as a lone comment. */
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

/** The one queue of the page. It goes on when the notes are left, and saves everything before the page ends. */
export function getNoteSaveQueue(): NoteSaveQueue {
  if (!queue) {
    const created = new NoteSaveQueue(note => getDesktopApi()!.updateNoteText(note), waitForWords(window))
    registerDraftFlusher(isPageEnding => (isPageEnding ? created.flushAll() : created.resume()))
    addEventListener('beforeunload', () => void created.flushAll().catch(() => {}))
    queue = created
  }
  return queue
}
