import { expect, test } from 'vitest'
import { SentenceListener } from './sentence-listener'
import { SAMPLE_RATE } from './windows'

/**
 * Creates test speech. Each second has a loudness of its own, by which the fake speech model recognises it; 0
 * is silence.
 */
const seconds = (...loudnesses: number[]) =>
  Int16Array.from(
    { length: loudnesses.length * SAMPLE_RATE },
    (_, at) => loudnesses[Math.floor(at / SAMPLE_RATE)]!,
  )

/**
 * The text that the fake speech model hears. A sentence ends where the numbers don't count on. Like any real
 * model, this one ends everything it hears with a full stop.
 */
function textOf(numbers: number[]): string {
  return numbers.map((number, at) => (numbers[at + 1] === number + 1 ? `${number}` : `${number}.`)).join(' ')
}

/**
 * Creates a listener with a fake speech model. Records its texts, and the length of each piece of sound that
 * the model reads.
 */
function listen() {
  const partials: string[] = []
  const finals: string[] = []
  const lengths: number[] = []
  const listener = new SentenceListener({
    hasVoice: window => window.some(sample => sample !== 0),
    read(sound) {
      lengths.push(sound.length / SAMPLE_RATE)
      const heard = [...sound].map(sample => Math.round(sample * 32_768)).filter(Boolean)
      return textOf(heard.filter((number, at) => number !== heard[at - 1]))
    },
    partial: text => partials.push(text),
    final: text => finals.push(text),
  })
  const work = () => {
    while (listener.hasWork) listener.work()
  }
  const speak = (...loudnesses: number[]) => {
    for (const loudness of loudnesses) {
      listener.hear(seconds(loudness))
      work()
    }
  }
  return { listener, partials, finals, lengths, work, speak }
}

test('a pause ends a sentence only if the next words begin another one', () => {
  const { listener, partials, finals, work, speak } = listen()
  speak(1, 2, 0, 0, 3, 4, 0)
  expect([finals, partials.at(-1)]).toEqual([[], '1 2 3 4'])
  speak(0, 11, 12, 0)
  expect([finals, partials.at(-1)]).toEqual([['1 2'], '3 4. 11 12'])
  listener.finish()
  work()
  expect(finals).toEqual(['1 2', '3 4.', '11 12.'])
})

test('the speech model reads nothing while there is only silence', () => {
  const { listener, lengths, speak } = listen()
  speak(0, 0, 0)
  listener.finish()
  expect([lengths, listener.hasWork]).toEqual([[], false])
})

test('the last words are recognised before the user ends the dictation', () => {
  const { listener, partials, finals, lengths, work } = listen()
  listener.hear(seconds(1, 2))
  listener.hear(new Int16Array(SAMPLE_RATE / 10))
  work()
  expect([partials, finals]).toEqual([['1 2'], []])
  listener.finish()
  work()
  expect(finals).toEqual(['1 2.'])
  expect(lengths).toHaveLength(1)
})

test('speech without pauses is cut into pieces without losing a word', () => {
  const { listener, finals, lengths, work } = listen()
  const spoken = Array.from({ length: 60 }, (_, second) => second + 1)
  for (const second of spoken) listener.hear(seconds(second))
  listener.finish()
  work()
  const words = finals.flatMap(text => text.split(' ').map(Number))
  expect([...new Set(words)]).toEqual(spoken)
  expect(Math.max(...lengths)).toBeLessThan(16)
})
