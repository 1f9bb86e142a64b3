import { seemsEnglish } from './english'
import { changeWords } from './language-in-text'

const FILLER = '(?:um+|uh+|erm|hmm+)'
/** "Uh-oh" has none. */
const FILLERS = new RegExp(
  String.raw`(?<![\p{L}\p{N}]-?)${FILLER}(?!-?[\p{L}\p{N}])(?:\.{2,}|[,.…])?|[嗯呃]+[，。、…]?`,
  'giu',
)
/** The sign after it belongs to the sentence that it ends. */
const LAST_FILLER = new RegExp(
  String.raw`(?<=[\p{L}\p{N}"”’)])[,，]?\s*(?:(?<![\p{L}\p{N}]-?)${FILLER}|[嗯呃]+)(?=[.!?。！？](?:\s|$))`,
  'giu',
)
const UNFINISHED = [
  "I|you|he|she|it|we|they|my|your|his|her|our|their|an?|the|this|that|I'm|I'll|I've|it's|we're|not",
  'to|of|in|on|at|for|from|with|by|about|into|and|or|but|if|is|are|was|were|am|be|been|have|has|had',
  'do|does|did|will|would|can|could|should|must|may|might',
].join('|')
const GOING_ON = 'an?|the|to|of|in|on|at|for|with|from|that|is|are|was|were|my|your'
/** In the middle of a sentence the commas were there for the filler: "I will, um, call you". */
const SET_OFF = new RegExp(
  String.raw`(?<=\b(?:${UNFINISHED})),(?=\s${FILLER}\b)|,(?=\s${FILLER},?\s(?:${GOING_ON})\s)`,
  'gi',
)
/** UM is a university. */
const ABBREVIATION = /^\s*\p{Lu}{2}/u
/** Languages in which "um" is a word, German and Portuguese, lack these. Some that lack it have them. */
const BESIDE_FILLERS = /(?<!\p{L})(?:we|he|has|had|have|been|any|mean|give|send)(?!\p{L})/iu
const OTHER_WORDS = /(?<!\p{L})(?!(?:um+|uh+|erm|hmm+)(?!\p{L}))\p{Script=Latin}/iu

/** `whole` tells the language of a text that is only a part. */
export function withoutFillers(text: string, whole = text): string {
  const hasFillers = seemsEnglish(whole) || BESIDE_FILLERS.test(whole) || /\p{sc=Han}/u.test(whole)
  const keepsUm = OTHER_WORDS.test(whole) && !hasFillers
  const isWord = (filler: string) => (keepsUm && /^\s*um(?!m)/i.test(filler)) || ABBREVIATION.test(filler)
  return changeWords(text, words =>
    words
      .replace(LAST_FILLER, filler => (isWord(filler) ? filler : ''))
      .replace(SET_OFF, '')
      .replace(FILLERS, filler => (isWord(filler) ? filler : ''))
      .replace(/[^\S\n]{2,}(?=\S)/g, ' '),
  ).replace(/^[\s，、,]+|\s+$/gu, '')
}
