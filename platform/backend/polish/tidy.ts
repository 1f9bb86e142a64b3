import { seemsEnglish } from './english'
import { withoutFillers } from './fillers'
import { changeLines, changeWords, DRAWN_LINE, FENCE, LINE_MARK } from './language-in-text'

const LONE_I = /(?<![\p{L}\p{N}])i(?=$|[\s',!?]|\.(?:\s|$))/gu
/** Names like iPhone, files and addresses. */
const OWN_SPELLING = String.raw`\S*(?:\p{Lu}|@|:\/\/|\.\p{L}{2})`
/** A point after one of these need not end a sentence, and neither need that of "p.m." */
export const ABBREVIATED = String.raw`(?:\.\p{L}|\.\.|\b(?:etc|vs|approx|bzw|ca|usw|evtl|inkl|z\. ?B))`
const SENTENCE_START = new RegExp(String.raw`(?<!${ABBREVIATED})([.!?]\s+)(?!${OWN_SPELLING})(\p{Ll})`, 'gu')
const LINE_START = new RegExp(String.raw`^(?!${OWN_SPELLING})\p{Ll}`, 'u')

/** Without fillers and double blanks, each line with a capital. Lines that held nothing else are gone. */
export function tidied(text: string): string {
  const isEnglish = seemsEnglish(text)
  return changeLines(text, (mark, body) => {
    const clean = withoutFillers(body, text)
    if (body.trim() && !clean.trim()) return null
    const sentences = changeWords(clean, words =>
      (isEnglish ? words.replace(LONE_I, 'I') : words).replace(
        SENTENCE_START,
        (_, before: string, letter: string) => before + letter.toUpperCase(),
      ),
    )
    return mark + sentences.replace(LINE_START, letter => letter.toUpperCase())
  }).replace(/^\n+|\s+$/g, '')
}

const SENTENCE_END = /[\p{L}\p{N}]$/u
const CHINESE_END = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]$/u

/** Speech that was recognised as people write it, or a mere number. */
const HAS_ITS_SIGNS = /^\P{L}*(?:\p{Lu}|$)/u

/** With an end to its last sentence. Items, headings and short lines of a longer text have none. */
export function punctuated(text: string, spoken: string): string {
  if (HAS_ITS_SIGNS.test(spoken)) return text
  const last = text.slice(text.lastIndexOf('\n') + 1)
  const isProse = last.match(LINE_MARK)![0] === '' && !DRAWN_LINE.test(last) && !FENCE.test(last)
  const isSentence = isProse && (last === text || /[,.!?;，。！？；]/.test(last))
  if (!isSentence || !SENTENCE_END.test(text)) return text
  return text + (CHINESE_END.test(text) ? '。' : '.')
}
