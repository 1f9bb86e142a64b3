import fc from 'fast-check'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { NoteSaveQueue, type UnsavedNoteText } from './save-queue'

// The queue compares due times by `Date.now()`, which the fake timers replace too, so both move
// together.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A disk that keeps each write waiting until the test answers it. */
function slowDisk() {
  const writes: { text: string; succeed: () => void; fail: (message: string) => void }[] = []
  const queue = new NoteSaveQueue(
    ({ finalText }) =>
      new Promise((resolve, reject) => {
        const fail = (message: string) => reject(new Error(message))
        writes.push({ text: finalText, succeed: () => resolve(null), fail })
      }),
  )
  const written = () => writes.map(({ text }) => text)
  return { queue, writes, written }
}

/** A disk that answers at once: with a failure for as long as `failure` is set. */
function disk(failure?: string) {
  const state = { failure, stored: {} as Record<string, string>, attempts: 0 }
  const queue = new NoteSaveQueue(async ({ sessionId, finalText }) => {
    state.attempts += 1
    // Thrown after the attempt is counted and before anything is stored, so retries show up in
    // `attempts` alone.
    if (state.failure) throw new Error(state.failure)
    state.stored[sessionId] = finalText
  })
  const problems: string[] = []
  queue.onProblem(problem => void problems.push(problem))
  return { queue, state, problems }
}

const html = (text: string): UnsavedNoteText => ({ kind: 'html-dirty', readHtml: () => text })
const source = (markdown: string, readHtml: () => string): UnsavedNoteText => ({
  kind: 'source-dirty',
  markdown,
  readHtml,
})

test('a text is saved a second after the first change, and every second while typing continues', async () => {
  const { queue, state } = disk()
  for (let second = 0; second < 2.5; second += 0.5) {
    queue.stage('n', html(`typed for ${second} s`))
    expect(queue.getStatus('n')).toBe('dirty')
    await vi.advanceTimersByTimeAsync(500)
  }
  // Staging again doesn't move a timer that is due earlier. The writes at 1 s and 2 s take the
  // texts staged at 0.5 s and 1.5 s; the one staged at 2 s starts a new delay that ends at 3 s.
  expect([state.attempts, state.stored.n]).toEqual([2, 'typed for 1.5 s'])
  await vi.advanceTimersByTimeAsync(500)
  expect([state.attempts, state.stored.n, queue.getStatus('n')]).toEqual([3, 'typed for 2 s', 'saved'])
})

test('saving waits until the user pauses typing, unless a caller flushes the text', async () => {
  const written: string[] = []
  const moments: (() => void)[] = []
  const queue = new NoteSaveQueue(
    async ({ finalText }) => void written.push(finalText),
    run => void moments.push(run),
  )
  queue.stage('n', html('a'))
  await vi.advanceTimersByTimeAsync(2000)
  expect(written).toEqual([])
  await queue.flush('n')
  queue.stage('n', html('ab'))
  // This callback belongs to the timer that `flush` has removed. It must not write "ab" before
  // that text's own delay is over.
  moments.shift()!()
  expect(written).toEqual(['a'])
  await vi.advanceTimersByTimeAsync(2000)
  moments.shift()!()
  expect(written).toEqual(['a', 'ab'])
})

test('waiting for a save includes text typed meanwhile', async () => {
  const { queue, writes, written } = slowDisk()
  const saved = vi.fn()
  queue.stage('n', html('a'))
  void queue.flush('n').then(saved)
  // Staging passes the waiters of the replaced draft on to the new one. That is why the first
  // `flush` resolves only with "ab", although its own write has succeeded.
  queue.stage('n', html('ab'))
  void queue.flush('n').then(saved)
  expect([written(), queue.getStatus('n')]).toEqual([['a'], 'saving'])
  writes[0]!.succeed()
  await vi.advanceTimersByTimeAsync(0)
  expect(written()).toEqual(['a', 'ab'])
  expect(saved).not.toHaveBeenCalled()
  writes[1]!.succeed()
  await vi.advanceTimersByTimeAsync(0)
  expect(saved).toHaveBeenCalledTimes(2)
  expect(queue.getStatus('n')).toBe('saved')
})

test('text typed during a slow write is written right after it, without another key', async () => {
  const { queue, writes, written } = slowDisk()
  queue.stage('n', html('a'))
  await vi.advanceTimersByTimeAsync(2000)
  queue.stage('n', html('ab'))
  // The delay of "ab" ends while "a" is still being written, so its timer fires without effect.
  // The missing timer then tells the queue to write as soon as the first write ends.
  await vi.advanceTimersByTimeAsync(5000)
  writes[0]!.succeed()
  await vi.advanceTimersByTimeAsync(0)
  expect(written()).toEqual(['a', 'ab'])
})

test('on a full disk, saving fails after three retries, and the text is written once there is space', async () => {
  const { queue, state, problems } = disk('disk full')
  queue.stage('n', html('a'))
  const outcome = queue.flush('n').catch(error => error.message)
  // Before the page ends, the user has to be asked: `flushAll` rejects at the first failure.
  await expect(queue.flushAll()).rejects.toThrow('disk full')
  // Attempts take place at 0, 1, 3 and 7 s, after delays of 1, 2 and 4 s. One millisecond before
  // the last, three have been made and the plain `flush` is still waiting.
  await vi.advanceTimersByTimeAsync(6_999)
  expect([state.attempts, problems]).toEqual([3, ['retrying']])
  await vi.advanceTimersByTimeAsync(1)
  expect([state.attempts, problems, await outcome]).toEqual([4, ['retrying', 'failed'], 'disk full'])

  queue.stage('n', html('ab'))
  await vi.advanceTimersByTimeAsync(2000)
  // New text keeps the failure count: the fifth attempt comes after the usual second, but reports
  // no problem again. The next one follows 30 s later.
  expect([state.attempts, problems.length, queue.getStatus('n')]).toEqual([5, 2, 'dirty'])
  state.failure = undefined
  await vi.advanceTimersByTimeAsync(30_000)
  expect([state.stored.n, queue.getStatus('n')]).toEqual(['ab', 'saved'])
})

test("a note that can't be saved does not keep others from being saved", async () => {
  const queue = new NoteSaveQueue(({ sessionId }) =>
    sessionId === 'bad'
      ? Promise.reject(new Error('damaged'))
      : new Promise(done => setTimeout(done, 10_000)),
  )
  queue.stage('bad', html('a'))
  queue.stage('good', html('b'))
  // The status is read at the moment of rejection, which shows that `flushAll` waits for the slow
  // note even though the other failed long before.
  const outcome = queue.flushAll().catch(error => [error.message, queue.getStatus('good')])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await outcome).toEqual(['damaged', 'saved'])
  expect(queue.getStatus('bad')).toBe('dirty')
})

test('the text of a missing note is kept without an error, and written once the note is back', async () => {
  const { queue, state, problems } = disk(NOTE_NOT_FOUND)
  queue.stage('n', html('a'))
  await queue.flushAll()
  await vi.advanceTimersByTimeAsync(60_000)
  // A missing note gets no retry timer, so a minute passes without a second attempt. Only staging
  // or flushing it again leads to another write.
  expect([state.attempts, problems]).toEqual([1, []])
  state.failure = undefined
  queue.resume()
  await vi.advanceTimersByTimeAsync(0)
  expect(state.stored.n).toBe('a')
})

test.each([
  ['that would empty the note', () => '<p></p>', 'empty-collapse'],
  [
    'that fails to convert',
    () => {
      throw new Error('malformed')
    },
    'parse-error',
  ],
])('Markdown %s is not saved until the page ends, and then as a code block', async (_, readHtml, reason) => {
  const { queue, state, problems } = disk()
  queue.stage('n', source('<!-- a & b -->', readHtml))
  await vi.advanceTimersByTimeAsync(2000)
  expect([state.attempts, problems, queue.getStatus('n')]).toEqual([0, ['unreadable'], 'dirty'])
  // The waiting caller receives the reason itself, not the message "malformed" of the converter.
  await expect(queue.flush('n')).rejects.toThrow(reason)
  await queue.flushAll()
  expect(state.stored.n).toBe('<pre><code class="language-markdown">&lt;!-- a &amp; b --></code></pre>')
})

test('whatever is typed, flushed or fails, the last text of each note is saved and never overwritten by an older one', async () => {
  const step = fc.record({
    note: fc.constantFrom('a', 'b'),
    does: fc.constantFrom('type', 'flush', 'flush all', 'nothing'),
    pause: fc.nat(5000),
  })
  const write = fc.record({ takes: fc.nat(6000), fails: fc.boolean() })
  await fc.assert(
    fc.asyncProperty(
      fc.array(step, { maxLength: 12 }),
      fc.array(write, { maxLength: 12 }),
      async (steps, writes) => {
        const [typed, stored] = [new Map<string, string>(), new Map<string, string>()]
        const outcomes = [...writes]
        const queue = new NoteSaveQueue(async ({ sessionId, finalText }) => {
          const { takes, fails } = outcomes.shift() ?? { takes: 10, fails: false }
          await new Promise(done => setTimeout(done, takes))
          if (fails) throw new Error('disk full')
          stored.set(sessionId, finalText)
        })
        for (const [index, { note, does, pause }] of steps.entries()) {
          if (does === 'type') {
            // The index makes each text unique, so equal texts below mean the same version.
            typed.set(note, String(index))
            queue.stage(note, html(String(index)))
          }
          if (does === 'flush') queue.flush(note).catch(() => {})
          if (does === 'flush all') queue.flushAll().catch(() => {})
          await vi.advanceTimersByTimeAsync(pause)
          for (const id of typed.keys()) {
            // Checked in both directions after each step: "saved" is neither reported too early
            // nor withheld once the newest text is stored.
            expect(queue.getStatus(id) === 'saved').toBe(stored.get(id) === typed.get(id))
          }
        }
        // Long enough for the worst case. Twelve failures of one note need 7 s of quick retries,
        // nine waits of 30 s and up to 72 s of writing, together 349 s.
        await vi.advanceTimersByTimeAsync(400_000)
        expect(stored).toEqual(typed)
        // All runs share one fake clock, so a timer left behind would also fire during the next
        // run.
        expect(vi.getTimerCount()).toBe(0)
      },
    ),
    { numRuns: 300 },
  )
})
