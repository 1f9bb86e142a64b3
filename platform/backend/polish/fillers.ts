import type { SpeechLanguage } from '#shared/languages'
import { capitalOf, LACKING_CAPITAL } from './capitals'
import { changeWords } from './language-in-text'

const UNFINISHED = [
  "I|you|he|she|it|we|they|my|your|his|her|our|their|an?|the|this|that|I'm|I'll|I've|it's|we're|not",
  'to|of|in|on|at|for|from|with|by|about|into|and|or|but|if|is|are|was|were|am|be|been|have|has|had',
  'do|does|did|will|would|can|could|should|must|may|might',
].join('|')
const GOING_ON = 'an?|the|to|of|in|on|at|for|with|from|that|is|are|was|were|my|your'

/**
 * Matches 嗯 as a filler, but not in 嗯哼, which means "yes", or 嗯了一声, which tells that somebody made this
 * sound.
 */
const HMM = '嗯(?!哼|了一?[声聲])'
/**
 * Matches Chinese fillers. 呃 counts only if no other word touches it, because in Cantonese it is also the
 * verb "to cheat".
 */
const CHINESE = String.raw`${HMM}|(?<!\p{L})呃(?!\p{L})`

/** Matches a word in quotation marks, as in "Hmm," he said. Such a word isn't a filler of the speaker. */
const IS_QUOTED = String.raw`(?<=["“„«「『])\p{L}+[.,!?…，。！？]*["“”»」』]`

/**
 * Builds the patterns that find fillers: `um`, `chinese`, and those that all languages share. They don't
 * match UM, which is a university, nor the words "uh oh" and "uh-huh".
 */
function patternsOf(um: string, chinese = CHINESE) {
  const latin = String.raw`(?:${um}|[Uu]h+(?!\s(?:oh|huh)(?!\p{L}))|[Ee]rm|[Hh]mm+)`
  const filler = String.raw`(?!${IS_QUOTED})(?:(?<![\p{L}\p{N}]-?)${latin}(?!-?[\p{L}\p{N}])|(?:${chinese}){1,9})`
  return {
    /** A filler at the end of a sentence. The punctuation mark after it stays. */
    last: new RegExp(String.raw`(?<=[\p{L}\p{N}"”’)])[,，]?\s*${filler}(?=[.!?](?:\s|$)|[。！？])`, 'gu'),
    /** Commas to remove before a filler, since they are wrong without it: "I will, um, call you". */
    commas: new RegExp(
      String.raw`(?<=\b(?:${UNFINISHED})),(?=\s${filler})|,(?=\s${filler},?\s(?:${GOING_ON})\s)`,
      'giu',
    ),
    /** Fillers in a row and the letter after them, which becomes a capital if the fillers began with one. */
    others: new RegExp(String.raw`((?:${filler}[.,!?…，。、！？]*\s*)+)(${LACKING_CAPITAL})?`, 'gu'),
  }
}

const UM = '[Uu]m+'
const ENGLISH = patternsOf(UM)
/** Patterns for Mandarin. 打呃 and 呃逆 mean hiccups, so 呃 isn't a filler there. */
const MANDARIN = patternsOf(UM, `${HMM}|(?<!打)呃(?!逆)`)
/**
 * Patterns for all languages except English, Mandarin and Cantonese. They match "umm" but not "um", which is
 * a word in German and Portuguese.
 */
const OTHERS = patternsOf('[Uu]mm+')

function patternsFor(language: SpeechLanguage | undefined) {
  if (language === 'zh') return MANDARIN
  return language === 'en' || language === 'yue' ? ENGLISH : OTHERS
}

export function withoutFillers(text: string, language?: SpeechLanguage): string {
  const { last, commas, others } = patternsFor(language)
  return changeWords(text, words =>
    words
      .replace(last, '')
      .replace(commas, '')
      .replace(others, (_, fillers: string, next = '') =>
        /^\p{Lu}/u.test(fillers) ? capitalOf(next, language) : next,
      )
      .replace(/[^\S\n]{2,}(?=\S)/g, ' '),
  ).replace(/^[\s，、,]+|\s+$/gu, '')
}
