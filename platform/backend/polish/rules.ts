/** Polishing by plain rules, in place of a language model: enough to tell the output modes apart. */
import { asList } from './lists'
import { changeLanguage, punctuated, tidied } from './tidy'

export type PolishRequest = {
  text: string
  outputMode: string
  punctuationMode?: string
  targetLanguage?: string
  selectedText?: string
  referenceText?: string
}

/** A text, or why there is none: nothing but fillers was said, or it would take an understanding of the text. */
export type Polish = string | { refusal: 'empty' | 'beyond-rules' }

export function polish(request: PolishRequest): Polish {
  const text = tidied(request.text)
  if (!/[\p{L}\p{N}\p{S}]/u.test(text)) return { refusal: 'empty' }
  switch (request.outputMode) {
    case 'verbatim':
      return request.text
    case 'correction':
      return text
    case 'translate':
      return `[${request.targetLanguage ?? 'en'}] ${punctuated(text, request.text)}`
    case 'write':
      return written(text, request)
    case 'note-format':
      return asList(text) ?? { refusal: 'beyond-rules' }
    default:
      return inPunctuationMode(punctuated(text, request.text), request.punctuationMode)
  }
}

/** Those within numbers and times are none. */
const SIGNS = /(?:(?<!\p{N})[，。！？；：、,.!?;:]|[，。！？；：、,.!?;:](?!\p{N}))+/gu

function inPunctuationMode(text: string, mode = 'full'): string {
  switch (mode) {
    case 'no_trailing_period':
      return text.replace(/[.。]$/, '')
    case 'space':
      return changeLanguage(text, words => words.replace(SIGNS, ' ').replace(/ {2,}/g, ' ')).trimEnd()
    case 'none':
      return changeLanguage(text, words => words.replace(SIGNS, ''))
    default:
      return text
  }
}

/** The instruction stands as a heading over what it was about. */
function written(instruction: string, { text, selectedText, referenceText }: PolishRequest): string {
  const subject = selectedText || referenceText
  return subject ? `${instruction}:\n${subject}` : punctuated(instruction, text)
}
