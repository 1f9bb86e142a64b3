import { expect, test } from 'vitest'
import { SentenceListener } from './sentence-listener'
import { SAMPLE_RATE } from './windows'

/** Speech as sound: each second of it has a loudness of its own, by which it is known again. 0 is silence. */
const seconds = (...loudnesses: number[]) =>
  Int16Array.from(
    { length: loudnesses.length * SAMPLE_RATE },
    (_, at) => loudnesses[Math.floor(at / SAMPLE_RATE)]!,
  )

/** A sentence is over when it doesn't count on. Like any model, this one ends whatever it hears with a full stop. */
function textOf(numbers: number[]): string {
  return numbers.map((number, at) => (numbers[at + 1] === number + 1 ? `${number}` : `${number}.`)).join(' ')
}

/** Speaks to a model that understands the seconds, and tells the lengths of the pieces that it was given. */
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

test('a pause ends a sentence only if what follows begins another', () => {
  const { listener, partials, finals, work, speak } = listen()
  speak(1, 2, 0, 0, 3, 4, 0)
  expect([finals, partials.at(-1)]).toEqual([[], '1 2 3 4'])
  speak(0, 11, 12, 0)
  expect([finals, partials.at(-1)]).toEqual([['1 2'], '3 4. 11 12'])
  listener.finish()
  work()
  expect(finals).toEqual(['1 2', '3 4.', '11 12.'])
})

test('nothing is read in silence', () => {
  const { listener, lengths, speak } = listen()
  speak(0, 0, 0)
  listener.finish()
  expect([lengths, listener.hasWork]).toEqual([[], false])
})

test('after the last word the text is there before its speaker asks for it', () => {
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

test('who makes no pause loses no word, and the model gets no endless piece', () => {
  const { listener, finals, lengths, work } = listen()
  const spoken = Array.from({ length: 60 }, (_, second) => second + 1)
  for (const second of spoken) listener.hear(seconds(second))
  listener.finish()
  work()
  const words = finals.flatMap(text => text.split(' ').map(Number))
  expect([...new Set(words)]).toEqual(spoken)
  expect(Math.max(...lengths)).toBeLessThan(16)
})
