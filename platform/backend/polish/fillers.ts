import type { SpeechLanguage } from '#shared/languages'
import { capitalOf, LACKING_CAPITAL } from './capitals'
import { changeWords } from './language-in-text'

const UNFINISHED = [
  "I|you|he|she|it|we|they|my|your|his|her|our|their|an?|the|this|that|I'm|I'll|I've|it's|we're|not",
  'to|of|in|on|at|for|from|with|by|about|into|and|or|but|if|is|are|was|were|am|be|been|have|has|had',
  'do|does|did|will|would|can|could|should|must|may|might',
].join('|')
const GOING_ON = 'an?|the|to|of|in|on|at|for|with|from|that|is|are|was|were|my|your'

/** 嗯哼 agrees, and 嗯了一声 tells that somebody did. */
const HMM = '嗯(?!哼|了一?[声聲])'
/** In Cantonese 呃 is a filler only between signs, and elsewhere "to cheat". */
const CHINESE = String.raw`${HMM}|(?<!\p{L})呃(?!\p{L})`

/** As in "Hmm," he said. */
const IS_QUOTED = String.raw`(?<=["“„«「『])\p{L}+[.,!?…，。！？]*["“”»」』]`

/** Finds `um`, `chinese` and the fillers that all languages share. UM is a university, "uh oh" and "uh-huh" are words. */
function patternsOf(um: string, chinese = CHINESE) {
  const latin = String.raw`(?:${um}|[Uu]h+(?!\s(?:oh|huh)(?!\p{L}))|[Ee]rm|[Hh]mm+)`
  const filler = String.raw`(?!${IS_QUOTED})(?:(?<![\p{L}\p{N}]-?)${latin}(?!-?[\p{L}\p{N}])|(?:${chinese}){1,9})`
  return {
    /** A filler at the end of a sentence, whose last sign stays. */
    last: new RegExp(String.raw`(?<=[\p{L}\p{N}"”’)])[,，]?\s*${filler}(?=[.!?](?:\s|$)|[。！？])`, 'gu'),
    /** Commas that would be wrong without the filler: "I will, um, call you". */
    commas: new RegExp(
      String.raw`(?<=\b(?:${UNFINISHED})),(?=\s${filler})|,(?=\s${filler},?\s(?:${GOING_ON})\s)`,
      'giu',
    ),
    /** Fillers in a row, and the letter behind them, which may need their capital. */
    others: new RegExp(String.raw`((?:${filler}[.,!?…，。、！？]*\s*)+)(${LACKING_CAPITAL})?`, 'gu'),
  }
}

const UM = '[Uu]m+'
const ENGLISH = patternsOf(UM)
/** 打呃 and 呃逆 are hiccups. */
const MANDARIN = patternsOf(UM, `${HMM}|(?<!打)呃(?!逆)`)
/** "Um" is a word in German and Portuguese. */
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
