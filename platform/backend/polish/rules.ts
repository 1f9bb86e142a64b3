/** Polishing by plain rules, in place of a language model: enough to tell the output modes apart. */

export type PolishRequest = {
  text: string
  outputMode: string
  punctuationMode?: string
  targetLanguage?: string
  selectedText?: string
  referenceText?: string
}

const FILLERS = /(?<![\p{L}\p{N}])(?:um+|uh+|erm|hmm+)(?![\p{L}\p{N}])[,.…]?|[嗯呃]+[，。、…]?/giu
const SENTENCE_START = /(^|[.!?]\s+|\n)(\p{Ll})/gu
const LONE_I = /(?<![\p{L}\p{N}])i(?=$|[\s',.!?])/gu
const CHINESE_END = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]$/u
const WORD_END = /[\p{L}\p{N}]$/u

/** Null when nothing but fillers and punctuation was said. */
export function polish(request: PolishRequest): string | null {
  const text = withoutFillers(request.text)
  if (!/[\p{L}\p{N}\p{S}]/u.test(text)) return null
  switch (request.outputMode) {
    case 'verbatim':
      return request.text
    case 'correction':
      return capitalised(text)
    case 'translate':
      return `[${request.targetLanguage ?? 'en'}] ${punctuated(capitalised(text))}`
    case 'write':
      return written(capitalised(text), request)
    default:
      return inPunctuationMode(punctuated(capitalised(text)), request.punctuationMode)
  }
}

export function withoutFillers(text: string): string {
  return text
    .replace(FILLERS, '')
    .replace(/[^\S\n]{2,}/g, ' ')
    .replace(/^[\s，、,]+|\s+$/gu, '')
}

const capitalised = (text: string) =>
  text
    .replace(LONE_I, 'I')
    .replace(SENTENCE_START, (_, before: string, letter: string) => before + letter.toUpperCase())

function punctuated(text: string): string {
  if (CHINESE_END.test(text)) return `${text}。`
  return WORD_END.test(text) ? `${text}.` : text
}

function inPunctuationMode(text: string, mode = 'full'): string {
  switch (mode) {
    case 'no_trailing_period':
      return text.replace(/[.。]$/, '')
    case 'space':
      return text.replace(/[，。！？；：、,.!?;:]+\s*/gu, ' ').trim()
    case 'none':
      return text.replace(/[，。！？；：、,.!?;:]+/gu, '')
    default:
      return text
  }
}

/** The instruction stands as a heading over what it was about. */
function written(instruction: string, { selectedText, referenceText }: PolishRequest): string {
  const subject = selectedText || referenceText
  return subject ? `${instruction}:\n${subject}` : punctuated(instruction)
}
