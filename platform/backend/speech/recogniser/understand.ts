import { withoutStammer } from './stammer'
import { SAMPLE_RATE, WINDOW, windowsIn } from './windows'

/** Two Chinese characters are as long as a word. */
const SPOKEN_WORD = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{1,2}|[\p{L}\p{M}\p{N}']+/gu
/** Nobody speaks faster. */
const MOST_WORDS_A_SECOND = 4.5
/** Nobody says the same words more often, but a model can get caught in them. */
const MOST_REPEATED = 6
/** So many words that stand there twice may have been said once. */
const PHRASE = 3
const SILENCE = windowsIn(0.2) * WINDOW

/**
 * Has a model read a piece of sound. Where that breaks off within a word or right behind it, the model guesses on unless
 * silence follows. With other people in the background it may hear nothing, or a sentence several times: then another
 * ending often brings it to its senses.
 */
export function understand(
  read: (sound: Float32Array) => string,
  sound: Float32Array,
  breaksOff: boolean,
): string {
  const readWith = (hasSilence: boolean) => {
    const heard = new Float32Array(sound.length + (hasSilence ? SILENCE : 0))
    heard.set(sound)
    return withoutStammer(read(heard).trim(), MOST_REPEATED)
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
  return again === text || canBeSaid(text) ? text : withoutStammer(text || again, 1)
}

const countWords = (text: string) => text.match(SPOKEN_WORD)?.length ?? 0
const repeatsPhrase = (text: string) => countWords(text) - countWords(withoutStammer(text, 1)) >= PHRASE
