/*
 * Runs `InlineCorrection` against a fake main process and hand-drawn animation frames, so that the
 * test decides when an answer, an event or a frame comes. Requests that expect an answer wait in a
 * queue until `answer` settles the oldest, while `tell` calls the subscribed listeners at once. A
 * new fake and a new correction are made before each test, so no run or request carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { InlineCorrection } from './inline-correction'

/** Fake main process: lists the requests that it gets in `asked`, and sends answers and events on command. */
class FakeMain {
  readonly asked: string[] = []
  readonly #listeners = new Map<string, Set<(payload: never) => void>>()
  readonly #answers: ((answer: object | Error) => void)[] = []

  readonly api = {
    correctText: this.#question('correct'),
    cancelCorrectText: async () => void this.asked.push('cancel'),
    startNoteVoiceEdit: this.#question('edit'),
    cancelNoteVoiceEdit: async ({ sessionId }: { sessionId: string }) =>
      void this.asked.push(`cancel ${sessionId}`),
    onCorrectTextPartial: this.#event('partial'),
    onNoteVoiceEditDelta: this.#event('delta'),
    onNoteVoiceEditDone: this.#event('done'),
    onNoteVoiceEditError: this.#event('error'),
  } as unknown as ConstructorParameters<typeof InlineCorrection>[0]

  async answer(answer: object | Error): Promise<void> {
    this.#answers.shift()!(answer)
    // Promise callbacks run before the next `setImmediate` callback, so the correction has handled
    // the answer by the time this resolves.
    await new Promise(setImmediate)
  }

  tell(event: string, payload: object): void {
    for (const listener of this.#listeners.get(event) ?? []) listener(payload as never)
  }

  #question(name: string) {
    return () =>
      new Promise((resolve, reject) => {
        this.asked.push(name)
        this.#answers.push(answer => (answer instanceof Error ? reject(answer) : resolve(answer)))
      })
  }

  #event(name: string) {
    return (listener: (payload: never) => void) => {
      const listeners = this.#listeners.get(name) ?? new Set()
      this.#listeners.set(name, listeners.add(listener))
      return () => listeners.delete(listener)
    }
  }
}

let main: FakeMain
let correction: InlineCorrection
let drawFrame: () => void
beforeEach(() => {
  // Keeps the callback until the test draws it. The returned number must not be 0, which the
  // correction takes to mean that no frame is requested.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => {
    drawFrame = draw
    return 1
  })
  vi.stubGlobal('cancelAnimationFrame', () => {
    drawFrame = () => {}
  })
  drawFrame = () => {}
  main = new FakeMain()
  correction = new InlineCorrection(main.api)
})

const selection = { noteId: 'n', from: 1, to: 4, selectedText: 'teh' }

test('streamed text is shown at most once per frame, and the result stays until the user accepts it', async () => {
  correction.start('we met', 'structure')
  main.tell('partial', { text: 'We' })
  main.tell('partial', { text: 'We me' })
  // No frame has been drawn yet. The second text has replaced the first, and both share one
  // requested frame.
  expect(correction.read().displayText).toBe('')
  drawFrame()
  expect(correction.read()).toMatchObject({ status: 'loading', displayText: 'We me' })
  main.tell('partial', { text: 'We met' })
  await main.answer({ text: 'We met.' })
  // The frame requested for 'We met' was cancelled when the answer came, so drawing now doesn't
  // overwrite the final 'We met.'.
  drawFrame()
  expect(correction.read()).toMatchObject({ status: 'done', displayText: 'We met.', originalText: 'we met' })

  // The run ended with its answer, so there is nothing to cancel and the result stays.
  correction.cancelRunning()
  expect(correction.accept()).toBe('We met.')
  expect(correction.read().status).toBe('idle')
  expect(correction.accept()).toBeNull()
})

test('only a correction that is still running is cancelled in the main process', async () => {
  correction.cancelRunning()
  correction.revert()
  correction.start('a', 'structure')
  await main.answer(new Error('no'))
  expect(correction.read()).toMatchObject({ status: 'error', error: 'no' })
  // A failed run has already ended, so this only resets the state and sends no 'cancel'.
  correction.revert()
  expect(main.asked).toEqual(['correct'])

  correction.start('a', 'structure')
  correction.cancelRunning()
  expect(correction.read().status).toBe('idle')
  expect(main.asked).toEqual(['correct', 'correct', 'cancel'])
})

test('the answer to a correction that was replaced by another is ignored', async () => {
  correction.start('a', 'structure')
  correction.start('b', 'structure')
  // Answers the request for 'a', which is first in the queue. Its run is no longer the current
  // one, so the error doesn't reach the state of 'b'.
  await main.answer(new Error('superseded'))
  expect(correction.read()).toMatchObject({ status: 'loading', originalText: 'b' })
  await main.answer({ text: 'B' })
  expect(correction.read()).toMatchObject({ status: 'done', displayText: 'B' })
})

test('a voice edit ignores the events of other dictations', async () => {
  correction.startVoiceEdit(selection)
  // The session id comes with the answer, so this event matches no dictation yet and is dropped,
  // although its id later proves to be the right one.
  main.tell('delta', { sessionId: 's', text: 'early' })
  await main.answer({ ok: true, sessionId: 's' })
  main.tell('done', { sessionId: 'other', text: 'no' })
  main.tell('delta', { sessionId: 's', text: 'th' })
  drawFrame()
  expect(correction.read()).toMatchObject({ status: 'loading', displayText: 'th', sessionId: 's' })
  main.tell('done', { sessionId: 's', text: 'the' })
  expect(correction.accept()).toBe('the')
  // The 'done' event ended the run, so accepting its result sends no cancellation.
  expect(main.asked).toEqual(['edit'])
})

test('a voice edit that is cancelled before its dictation has started cancels the dictation once it starts', async () => {
  correction.startVoiceEdit(selection)
  correction.revert()
  // Without a session id there is nothing that could be cancelled yet, so the cancellation follows
  // the answer that brings the id.
  expect(main.asked).toEqual(['edit'])
  await main.answer({ ok: true, sessionId: 's' })
  expect(main.asked).toEqual(['edit', 'cancel s'])

  correction.startVoiceEdit(selection)
  // A refusal is a resolved answer, not a rejection, and its reason becomes the error.
  await main.answer({ ok: false, reason: 'busy' })
  expect(correction.read()).toMatchObject({ status: 'error', error: 'busy' })
})
