import { withoutRepeatedEnd } from './stammer'
import { SAMPLE_RATE, WINDOW, windowsIn } from './windows'

/** Matches a spoken word. Two Chinese or Japanese characters count as one, since they take as long to say. */
const SPOKEN_WORD = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{1,2}|[\p{L}\p{M}\p{N}']+/gu
/** Nobody says more words in a second. If a text has more, the speech model has made some up. */
const MOST_WORDS_A_SECOND = 4.5
/** Nobody says the same words more often in a row, but a speech model can get caught in a loop. */
const MOST_REPEATED = 6
/** If at least this many words are repeated at the end of a text, they may have been said only once. */
const PHRASE = 3
const SILENCE = windowsIn(0.2) * WINDOW

/**
 * Has a speech model read a piece of sound. If the sound breaks off at a word, the model makes up more words
 * unless silence follows, so some is added. With other voices in the background, it may hear nothing, too
 * many words, or one sentence several times: then it reads the sound again with the other ending, which often
 * helps.
 */
export function readPlausibly(
  read: (sound: Float32Array) => string,
  sound: Float32Array,
  breaksOff: boolean,
): string {
  const readWith = (hasSilence: boolean) => {
    const heard = new Float32Array(sound.length + (hasSilence ? SILENCE : 0))
    heard.set(sound)
    return withoutRepeatedEnd(read(heard).trim(), MOST_REPEATED)
  }
  const canBeSaid = (text: string) => {
    const words = countWords(text)
    return words > 0 && words <= MOST_WORDS_A_SECOND * (sound.length / SAMPLE_RATE)
  }
  const isLikely = (text: string) => canBeSaid(text) && !repeatsPhrase(text)

  const text = readWith(breaksOff)
  if (isLikely(text)) return text
  const again = readWith(!breaksOff)
  if (isLikely(again)) return again
  return again === text || canBeSaid(text) ? text : withoutRepeatedEnd(text || again, 1)
}

const countWords = (text: string) => text.match(SPOKEN_WORD)?.length ?? 0
const repeatsPhrase = (text: string) => countWords(text) - countWords(withoutRepeatedEnd(text, 1)) >= PHRASE
