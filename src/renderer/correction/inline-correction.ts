import type { DesktopApi } from '#shared/desktop-api'
import type { NoteVoiceEditRequest } from '#shared/dictation/requests'

export interface CorrectionState {
  status: 'idle' | 'loading' | 'done' | 'error'
  source: 'polish' | 'voice-edit' | null
  /** The text to rewrite. */
  originalText: string
  /** The rewritten text, as far as it has arrived. */
  displayText: string
  error: string | null
  mode: string | null
  /** Id of the dictation in which the user speaks a voice edit; `null` until that has started. */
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

/** Whether the correction left the text as it was, apart from blanks around it. */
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

/** A correction in progress. Answers and events for any run but the current one are ignored. */
interface Run {
  /** Cancels the correction in the main process. */
  cancel: () => void
  unsubscribe: () => void
}

/** Has one text at a time rewritten, and keeps the result until the user accepts or discards it. */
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

  /** Starts a dictation, which the user ends like any other: they say how to change the selected text. */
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
        // Cancelled before the dictation's id was known: cancel the dictation now.
        else cancel().catch(() => {})
      },
      error => this.#fail(run, messageOf(error) || '启动语音改写失败'),
    )
  }

  /** Returns the result for the caller to apply, and resets the state. `null` when there is no result. */
  accept = (): string | null => {
    const { status, displayText } = this.#state
    this.revert()
    return status === 'done' ? displayText : null
  }

  revert = (): void => {
    this.#end()?.cancel()
    this.#set(IDLE_CORRECTION)
  }

  /** Cancels a running correction when its screen is hidden or closed. A finished result stays. */
  cancelRunning = (): void => {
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

  /** Updates the state at most once per frame, however fast the text arrives. */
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
