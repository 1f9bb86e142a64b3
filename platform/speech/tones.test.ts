import { describe, expect, test } from 'vitest'
import { speakInTones, TONE_SAMPLE_RATE, ToneListener } from './tones'

const sentence = '今天下午三点在二号会议室讨论新版本的发布计划，请大家准时参加。'

/** Decodes sound in pieces, by default of 200 ms, as the back end receives a recording. */
function listen(sound: Int16Array, piece = TONE_SAMPLE_RATE / 5): string {
  const listener = new ToneListener()
  let text = ''
  for (let start = 0; start < sound.length; start += piece) {
    text += listener.hear(sound.subarray(start, start + piece))
  }
  return text
}

const mapSamples = (sound: Int16Array, change: (sample: number, time: number) => number) =>
  Int16Array.from(sound, (sample, time) =>
    Math.max(-32768, Math.min(32767, Math.round(change(sample, time)))),
  )

function joined(...sounds: Int16Array[]): Int16Array {
  return Int16Array.from(sounds.flatMap(sound => [...sound]))
}

/** Resamples by linear interpolation, which is cruder than what sound servers usually do. */
function resampled(sound: Int16Array, ratio: number): Int16Array {
  return Int16Array.from({ length: Math.floor((sound.length - 1) * ratio) }, (_, index) => {
    const place = index / ratio
    const before = Math.floor(place)
    return sound[before]! + (sound[before + 1]! - sound[before]!) * (place - before)
  })
}

/** Returns a noise generator that gives the same noise in every run. */
function noise(seed = 1): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return state / 0x3fffffff - 1
  }
}

describe('text spoken in tones', () => {
  test.each([sentence, 'Go forward ten meters, then stop.', 'R&D 👩‍👩‍👧 naïve\nlast line\t\u0000', 'x'])(
    '%j arrives exactly',
    text => expect(listen(speakInTones(text))).toBe(text),
  )

  test('a sentence of 30 characters takes less than 2 seconds', () => {
    expect(speakInTones(sentence).length / TONE_SAMPLE_RATE).toBeLessThan(2)
  })

  test.each([
    ['quiet', (sound: Int16Array) => mapSamples(sound, sample => sample * 0.01)],
    ['too loud', (sound: Int16Array) => mapSamples(sound, sample => sample * 2.5)],
    [
      'growing louder',
      (sound: Int16Array) => mapSamples(sound, (sample, time) => (sample * time) / sound.length),
    ],
    ['resampled to 48 kHz and back', (sound: Int16Array) => resampled(resampled(sound, 3), 1 / 3)],
    [
      'resampled to 44.1 kHz and back',
      (sound: Int16Array) => resampled(resampled(sound, 2.75625), 1 / 2.75625),
    ],
    [
      'noisy',
      (sound: Int16Array) => {
        const random = noise()
        return mapSamples(sound, sample => sample + random() * 4000)
      },
    ],
  ])('%s sound is understood', (_, change) => expect(listen(change(speakInTones(sentence)))).toBe(sentence))

  test('text is decoded wherever the sound starts and however it is split', () => {
    for (const [offset, piece] of [
      [1, 160],
      [77, 333],
      [1234, 3200],
      [319, 100_000],
    ] as const) {
      expect(listen(joined(new Int16Array(offset), speakInTones(sentence)), piece)).toBe(sentence)
    }
  })

  test('each of two sentences with a pause between them arrives as soon as it is complete', () => {
    const listener = new ToneListener()
    expect(listener.hear(joined(speakInTones('first '), new Int16Array(8000)))).toBe('first ')
    expect(listener.hear(speakInTones('second'))).toBe('second')
  })

  test('a damaged stretch is left out, never misread', () => {
    const sound = speakInTones(sentence)
    const random = noise()
    for (let start = 0; start < sound.length; start += 2000) {
      const damaged = sound.slice()
      for (let time = start; time < start + 640 && time < sound.length; time++)
        damaged[time] = random() * 20_000
      const heard = listen(damaged)
      const kept = [...sentence].findIndex((character, index) => character !== heard[index])
      expect(heard).not.toBe('')
      expect(kept === -1 || sentence.endsWith(heard.slice(kept))).toBe(true)
    }
  })

  test('noise and silence are not mistaken for text', () => {
    const random = noise(7)
    expect(listen(Int16Array.from({ length: 160_000 }, () => random() * 20_000))).toBe('')
    expect(listen(new Int16Array(160_000))).toBe('')
  })
})
