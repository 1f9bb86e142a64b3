// Recognition writes an unknown name as it hears it, sometimes in several words. A name that stays misspelled does less
// harm than a wrong one, so whatever everybody knows how to write stays.

import { beginAlike, soundOf, soundsApart } from '../sound'
import { isEnglishWord, isMostlyEnglish, LATIN_WORD } from './english-words'

const MOST_WORDS = 3
const NAME = /^\p{Lu}\p{Ll}/u
const SENTENCE_START = /(?:^|[.!?:"“(]\s*)$/

/** How far apart they may sound. Less is sure where there are more chances to meet by accident. */
const NEAR = { word: 0.2, name: 0.15, words: 0.12 }
/** So few consonants are soon alike. */
const FEW_CONSONANTS = /^[aeiouyhw]*(?:[^aeiouyhw][aeiouyhw]*){0,2}$/

type Heard = { start: number; end: number; sound: string; most: number }
type Finding = { term: string; start: number; end: number; apart: number }

export function spellBySound(text: string, terms: string[]): string {
  const heard = namesIn(text)
  if (heard.length === 0) return text
  const isTerm = new Set(terms)
  const sounds = terms.map(term => ({ term, sound: soundOf(term), isName: NAME.test(term) }))
  const findings: Finding[] = []
  for (const { start, end, sound, most } of heard) {
    if (isTerm.has(text.slice(start, end))) continue
    for (const { term, sound: wanted, isName } of sounds) {
      if (wanted.length < 3 || Math.abs(wanted.length - sound.length) > 3 || !beginAlike(sound, wanted))
        continue
      const apart = soundsApart(sound, wanted)
      const isNear = apart === 0 ? most > 0 || isName : apart <= most && !FEW_CONSONANTS.test(wanted)
      if (isNear) findings.push({ term, start, end, apart })
    }
  }
  return withTerms(text, findings)
}

/** What may be a name, as one word or several. */
function namesIn(text: string): Heard[] {
  // Other languages sound otherwise, and all of their words would be unknown.
  if (!isMostlyEnglish(text)) return []
  const words = [...text.matchAll(LATIN_WORD)].map(({ 0: word, index: start }) => {
    return { start, end: start + word.length, isKnown: isEnglishWord(word) || /^\d/.test(word) }
  })
  return words.flatMap(({ start }, index) =>
    words.slice(index, index + MOST_WORDS).flatMap(({ end: lastEnd }, more) => {
      const phrase = text.slice(start, lastEnd).replace(/['’]s$/, '')
      if (/[^\p{L}\p{M}\p{N}\s'’-]/u.test(phrase)) return []
      const isKnown = words.slice(index, index + more + 1).every(word => word.isKnown)
      // Mark may be Marc, but a mark is none.
      const isName = NAME.test(phrase) && !SENTENCE_START.test(text.slice(0, start))
      if (isKnown && (more > 0 || !isName)) return []
      const most = isKnown ? 0 : more > 0 ? NEAR.words : isName ? NEAR.name : NEAR.word
      return { start, end: start + phrase.length, sound: soundOf(phrase), most }
    }),
  )
}

/** The nearest first: what overlaps with it stays as it was heard. */
function withTerms(text: string, findings: Finding[]): string {
  const chosen: Finding[] = []
  for (const finding of findings.toSorted((first, second) => first.apart - second.apart)) {
    if (chosen.every(({ start, end }) => finding.end <= start || finding.start >= end)) chosen.push(finding)
  }
  return chosen
    .toSorted((first, second) => second.start - first.start)
    .reduce((result, { term, start, end }) => result.slice(0, start) + term + result.slice(end), text)
}
