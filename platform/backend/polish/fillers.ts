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
/** Where the sentence goes on, the commas were there for the filler: "I will, um, call you". */
const SET_OFF = new RegExp(
  String.raw`,(?=\s${FILLER},?\s(?:an?|the|to|of|in|on|at|for|with|from|that|is|are|was|were|my|your)\s)|(?<=\b(?:${[
    "I|you|he|she|it|we|they|my|your|his|her|our|their|an?|the|this|that|I'm|I'll|I've|it's|we're|not",
    'to|of|in|on|at|for|from|with|by|about|into|and|or|but|if|is|are|was|were|am|be|been|have|has|had',
    'do|does|did|will|would|can|could|should|must|may|might',
  ].join('|')})),(?=\s${FILLER}\b)`,
  'gi',
)
/** Of German and Portuguese, in which "um" is a word, too. */
const WORDS_BESIDE_UM =
  /(?<![\p{L}\p{N}])(?:und|der|das|den|ein|eine|ist|nicht|ich|wir|sie|uns|zu|mit|für|uhr|que|de|da|para|por|com|uma|eu|não|é|em|tem|tenho|quero)(?![\p{L}\p{N}])/iu
/** UM is a university. */
const ABBREVIATION = /^\p{Lu}{2}/u

export function withoutFillers(text: string): string {
  const keepsUm = WORDS_BESIDE_UM.test(text)
  const isWord = (filler: string) => (keepsUm && filler.toLowerCase() === 'um') || ABBREVIATION.test(filler)
  return changeWords(text, words =>
    words
      .replace(LAST_FILLER, filler => (isWord(filler.trim()) ? filler : ''))
      .replace(SET_OFF, '')
      .replace(FILLERS, filler => (isWord(filler) ? filler : ''))
      .replace(/[^\S\n]{2,}(?=\S)/g, ' '),
  ).replace(/^[\s，、,]+|\s+$/gu, '')
}
