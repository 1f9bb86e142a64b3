import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Recognisers } from '../platform/backend/speech/recognisers'
import { type Measurement, median } from './measurement'

/**
 * Recordings of several people who have nothing to do with this project, from the Debian package
 * `pocketsphinx-testdata`.
 */
const RECORDINGS = '/usr/share/pocketsphinx/test/data'
const WAV_HEADER_BYTES = 44
const SAMPLES_PER_MS = 16
/** Length of the pieces in which the recogniser gets the sound, as in the application. */
const FRAME_MS = 200

const SINGLE_SENTENCES = [
  { file: 'goforward.raw', words: 'go forward ten meters' },
  { file: 'something.raw', words: 'go somewhere and do something' },
  { file: 'numbers.raw', words: 'thirty three four six ninety two' },
]
const DIGITS = ['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine']

/**
 * Measures how many words the local back end gets wrong when real people speak, and how soon after the end of
 * a recording the text is complete.
 */
export async function measureSpeech(): Promise<Measurement[]> {
  const recognisers = new Recognisers(path.resolve('dist/backend/recogniser.js'))
  const recogniser = recognisers.for('en')
  const sentences = [
    ...SINGLE_SENTENCES,
    ...(await readTranscription('librivox/transcription')),
    ...(await readTranscription('cards/cards.transcription')),
  ]
  const waits = []
  let words = 0
  let wrong = 0
  for (const sentence of sentences) {
    const sound = await readSound(sentence.file)
    const heard: string[] = []
    const hearing = recogniser.listen({ partial() {}, final: text => heard.push(text) })
    for (let start = 0; start < sound.length; start += FRAME_MS * SAMPLES_PER_MS) {
      hearing.hear(sound.slice(start, start + FRAME_MS * SAMPLES_PER_MS))
      await wait(FRAME_MS)
    }
    const end = performance.now()
    await hearing.finish()
    waits.push(performance.now() - end)
    const said = wordsOf(sentence.words)
    words += said.length
    wrong += countDifferences(said, wordsOf(heard.join(' ')))
  }
  recognisers.close()
  const share = (wrong / words) * 100
  const delay = median(waits)
  return [
    { name: 'words wrong', value: share, unit: '%', aim: 'under 10', met: share < 10 },
    {
      name: 'last text after the end of speech',
      value: delay,
      unit: 'ms',
      aim: 'under 500',
      met: delay < 500,
    },
  ]
}

async function readSound(file: string): Promise<Int16Array> {
  const bytes = await readFile(path.join(RECORDINGS, file))
  const samples = bytes.subarray(file.endsWith('.wav') ? WAV_HEADER_BYTES : 0)
  return new Int16Array(new Uint8Array(samples).buffer)
}

/** Reads the file names and spoken words from a list with lines like `<s> ten of clubs </s> (001)`. */
async function readTranscription(file: string) {
  const lines = (await readFile(path.join(RECORDINGS, file), 'utf8')).trim().split('\n')
  return lines.map(line => {
    const [, words = '', name = ''] = /^<s>(.*)<\/s>\s*\((.*)\)/.exec(line) ?? []
    return { file: path.join(path.dirname(file), `${name}.wav`), words }
  })
}

/** Splits a text into words of one spelling, digits too, so that only misheard words count as wrong. */
const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/\bmr\b/g, 'mister')
    .replace(/metres/g, 'meters')
    .replace(/\b10\b/g, 'ten')
    .replace(/\d/g, digit => ` ${DIGITS[Number(digit)]} `)
    .match(/[a-z']+/g) ?? []

/** The smallest number of words that have to be inserted, deleted or replaced to correct what was heard. */
function countDifferences(said: string[], heard: string[]): number {
  let row = Array.from({ length: heard.length + 1 }, (_, index) => index)
  for (const [index, word] of said.entries()) {
    const next = [index + 1]
    for (const [at, other] of heard.entries()) {
      next.push(Math.min(row[at + 1]! + 1, next[at]! + 1, row[at]! + (word === other ? 0 : 1)))
    }
    row = next
  }
  return row.at(-1)!
}
