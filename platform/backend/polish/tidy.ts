// Tidies a text line by line, so that paragraphs, lists and other Markdown stay as they are.

const FENCE = /^\s*(?:```|~~~)/
/** A row of a table, or a line that is only drawn. */
const DRAWN_LINE = /^\s*(?:\||(?:[-*_=]\s*){3,}$)/
/** What makes a line a heading, a quotation or an item. */
const LINE_MARK = /^\s*(?:(?:#{1,6}|>|[-*+]|\d+[.)])\s+)*(?:\[[ x]\]\s+)?/i
/** Code, addresses and tags are no language. */
const LITERAL = /(`[^`]*`|<[^<>]*>|\]\([^()]*\)|(?:https?:\/\/|www\.)\S+|[\w.+-]{1,64}@[\w.-]+)/

const FILLERS = /(?<![\p{L}\p{N}])(?:um+|uh+|erm|hmm+)(?![\p{L}\p{N}])(?:\.{2,}|[,.…])?|[嗯呃]+[，。、…]?/giu
/** The sign after it belongs to the sentence that it ends. */
const LAST_FILLER = /[,，]\s*(?:um+|uh+|erm|hmm+|[嗯呃]+)(?=[.!?。！？](?:\s|$))/giu
/** Of German and Portuguese, in which "um" is a word, too. */
const WORDS_BESIDE_UM =
  /(?<![\p{L}\p{N}])(?:und|der|das|den|ein|eine|ist|nicht|ich|wir|sie|uns|zu|mit|für|uhr|que|de|da|para|por|com|uma|eu|não|é|em|tem|tenho|quero)(?![\p{L}\p{N}])/iu
const LONE_I = /(?<![\p{L}\p{N}])i(?=$|[\s',.!?])/gu
/** Not after "p.m." and other abbreviations. */
const SENTENCE_START = /(?<!\.\p{L}|\b(?:etc|vs|approx|no))([.!?]\s+)(\p{Ll})/giu

type Change = (words: string) => string

/** Without fillers and double blanks, each line with a capital. Lines that held nothing else are gone. */
export function tidied(text: string): string {
  return changeLines(text, (mark, body) => {
    const clean = withoutFillers(body)
    if (body.trim() && !clean.trim()) return null
    const sentences = changeWords(clean, words =>
      words
        .replace(LONE_I, 'I')
        .replace(SENTENCE_START, (_, before: string, letter: string) => before + letter.toUpperCase()),
    )
    // Addresses stay, and names like iPhone.
    return mark + sentences.replace(/^\p{Ll}(?!\S*(?:@|:\/\/|\p{Lu}))/u, letter => letter.toUpperCase())
  }).replace(/^\n+|\s+$/g, '')
}

export function withoutFillers(text: string): string {
  const keepsUm = WORDS_BESIDE_UM.test(text)
  return changeWords(text, words =>
    words
      .replace(LAST_FILLER, '')
      .replace(FILLERS, filler => (keepsUm && filler.toLowerCase() === 'um' ? filler : ''))
      .replace(/[^\S\n]{2,}(?=\S)/g, ' '),
  ).replace(/^[\s，、,]+|\s+$/gu, '')
}

/** A change of the language in all lines, not of what marks them. */
export function changeLanguage(text: string, change: Change): string {
  return changeLines(text, (mark, body) => mark + changeWords(body, change))
}

const changeWords = (text: string, change: Change) =>
  text
    .split(LITERAL)
    .map((part, index) => (index % 2 ? part : change(part)))
    .join('')

function changeLines(text: string, change: (mark: string, body: string) => string | null): string {
  let isCode = false
  return text
    .split('\n')
    .map(line => {
      const isFence = FENCE.test(line)
      if (isFence) isCode = !isCode
      if (isFence || isCode || DRAWN_LINE.test(line)) return line
      const [mark] = line.match(LINE_MARK)!
      return change(mark, line.slice(mark.length))
    })
    .filter(line => line !== null)
    .join('\n')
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
