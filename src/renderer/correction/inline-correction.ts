import type { DesktopApi } from '#shared/desktop-api'
import type { NoteVoiceEditRequest } from '#shared/dictation/requests'

export interface CorrectionState {
  status: 'idle' | 'loading' | 'done' | 'error'
  source: 'polish' | 'voice-edit' | null
  /** What is being rewritten. */
  originalText: string
  /** What has been written so far, and the result in the end. */
  displayText: string
  error: string | null
  mode: string | null
  /** That of the dictation in which a voice edit is spoken, once it has begun. */
  sessionId: string | null
}

export const IDLE_CORRECTION: CorrectionState = {
  status: 'idle',
  source: null,
  originalText: '',
  displayText: '',
  error: null,
  mode: null,
  sessionId: null,
}

/** Nothing in the text was found to be better otherwise. */
export function isUnchanged({
  originalText,
  displayText,
}: Pick<CorrectionState, 'originalText' | 'displayText'>): boolean {
  return displayText.trim() === originalText.trim()
}

type CorrectionApi = Pick<
  DesktopApi,
  | 'correctText'
  | 'cancelCorrectText'
  | 'onCorrectTextPartial'
  | 'startNoteVoiceEdit'
  | 'cancelNoteVoiceEdit'
  | 'onNoteVoiceEditDelta'
  | 'onNoteVoiceEditDone'
  | 'onNoteVoiceEditError'
>

/** What still runs. Whatever arrives for one that is no longer the current one is ignored. */
interface Run {
  /** Takes back what was asked of the main process. */
  cancel: () => void
  unsubscribe: () => void
}

/** Has one text at a time rewritten, and keeps the result until the user has decided about it. */
export class InlineCorrection {
  readonly #api: CorrectionApi
  readonly #listeners = new Set<() => void>()
  #state = IDLE_CORRECTION
  #run: Run | null = null
  #frame = 0
  #streamedText = ''

  constructor(api: CorrectionApi) {
    this.#api = api
  }

  read = (): CorrectionState => this.#state

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  start = (text: string, mode: string): void => {
    const run = this.#begin({ source: 'polish', originalText: text, mode }, () =>
      this.#api.cancelCorrectText(),
    )
    run.unsubscribe = this.#api.onCorrectTextPartial(partial => this.#stream(run, partial.text))
    this.#api.correctText({ text, mode }).then(
      answer => this.#finish(run, answer.text),
      error => this.#fail(run, messageOf(error) || '处理失败'),
    )
  }

  /** The user ends the recording as that of any dictation. */
  startVoiceEdit = (request: NoteVoiceEditRequest): void => {
    const api = this.#api
    let sessionId: string | null = null
    const cancel = async () => {
      if (sessionId) await api.cancelNoteVoiceEdit({ sessionId })
    }
    const run = this.#begin(
      { source: 'voice-edit', originalText: request.selectedText, mode: 'note-polish' },
      cancel,
    )
    const own = <Payload extends { sessionId: string }>(hear: (payload: Payload) => void) => {
      return (payload: Payload) => {
        if (payload.sessionId === sessionId) hear(payload)
      }
    }
    const subscriptions = [
      api.onNoteVoiceEditDelta(own(({ text }) => this.#stream(run, text))),
      api.onNoteVoiceEditDone(own(({ text }) => this.#finish(run, text))),
      api.onNoteVoiceEditError(own(({ message }) => this.#fail(run, message))),
    ]
    run.unsubscribe = () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
    api.startNoteVoiceEdit(request).then(
      answer => {
        if (!answer.ok) return this.#fail(run, answer.reason || '启动语音改写失败')
        sessionId = answer.sessionId
        if (this.#run === run) this.#show({ sessionId })
        // Given up before it had a name.
        else cancel().catch(() => {})
      },
      error => this.#fail(run, messageOf(error) || '启动语音改写失败'),
    )
  }

  /** Gives the result for the caller to apply; null when there is none. */
  accept = (): string | null => {
    const { status, displayText } = this.#state
    this.revert()
    return status === 'done' ? displayText : null
  }

  revert = (): void => {
    this.#end()?.cancel()
    this.#set(IDLE_CORRECTION)
  }

  /** Nobody is there to see what is still being written; a result waits for them. */
  rest = (): void => {
    if (this.#run) this.revert()
  }

  #begin(shown: Partial<CorrectionState>, cancel: () => Promise<void>): Run {
    this.#end()?.cancel()
    const run = { cancel: () => void cancel().catch(() => {}), unsubscribe: () => {} }
    this.#run = run
    this.#set({ ...IDLE_CORRECTION, ...shown, status: 'loading' })
    return run
  }

  #end(): Run | null {
    const run = this.#run
    this.#run = null
    run?.unsubscribe()
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    return run
  }

  /** Draws no more often than the screen does. */
  #stream(run: Run, text: string): void {
    if (this.#run !== run) return
    this.#streamedText = text
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0
      this.#show({ displayText: this.#streamedText })
    })
  }

  #finish(run: Run, text: string): void {
    if (this.#run !== run) return
    this.#end()
    this.#show({ status: 'done', displayText: text })
  }

  #fail(run: Run, error: string): void {
    if (this.#run !== run) return
    this.#end()
    this.#show({ status: 'error', displayText: '', error })
  }

  #show(change: Partial<CorrectionState>): void {
    this.#set({ ...this.#state, ...change })
  }

  #set(state: CorrectionState): void {
    this.#state = state
    for (const listener of this.#listeners) listener()
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')
