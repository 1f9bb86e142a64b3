import { expect, test } from 'vitest'
import { SAMPLE_RATE, SentenceListener } from './sentence-listener'

/** Speech as sound: each second of it has a loudness of its own, by which it is known again. 0 is silence. */
const seconds = (...loudnesses: number[]) =>
  Int16Array.from(
    { length: loudnesses.length * SAMPLE_RATE },
    (_, at) => loudnesses[Math.floor(at / SAMPLE_RATE)]!,
  )

/** A model that understands the seconds, and how many pieces it was given. */
function listen() {
  const partials: string[] = []
  const finals: string[] = []
  const lengths: number[] = []
  const listener = new SentenceListener({
    hasVoice: window => window.some(sample => sample !== 0),
    read(sound) {
      lengths.push(sound.length / SAMPLE_RATE)
      const heard = [...sound].map(sample => Math.round(sample * 32_768)).filter(Boolean)
      return heard.filter((word, at) => word !== heard[at - 1]).join(' ')
    },
    partial: text => partials.push(text),
    final: text => finals.push(text),
  })
  const work = () => {
    while (listener.hasWork) listener.work()
  }
  return { listener, partials, finals, lengths, work }
}

test('a pause ends a sentence, looking for a word does not, and what follows begins the next', () => {
  const { listener, finals, work } = listen()
  listener.hear(seconds(0, 0, 1, 0, 2, 0, 0, 3, 4, 0, 0))
  work()
  expect(finals).toEqual(['1 2', '3 4'])
})

test('nothing is read in silence', () => {
  const { listener, lengths, work } = listen()
  listener.hear(seconds(0, 0, 0))
  listener.finish()
  work()
  expect(lengths).toEqual([])
})

test('after the last word the text is there before its speaker asks for it', () => {
  const { listener, partials, finals, lengths, work } = listen()
  listener.hear(seconds(1, 2))
  listener.hear(new Int16Array(SAMPLE_RATE / 10))
  work()
  expect([partials, finals]).toEqual([['1 2'], []])
  listener.finish()
  work()
  expect(finals).toEqual(['1 2'])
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
