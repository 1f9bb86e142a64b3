/** Polishing by plain rules, where no language model does it. */
import type { AppContext } from '../../speech/protocol'
import { asList } from './lists'
import { changeLanguage, punctuated, tidied } from './tidy'

export type PolishRequest = {
  text: string
  outputMode: string
  punctuationMode?: string
  targetLanguage?: string
  selectedText?: string
  referenceText?: string
  profession?: string
  app_context?: AppContext
  clientLocalDate?: string
  clientTimezone?: string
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
    case 'write':
      return { refusal: 'beyond-rules' }
    case 'note-format':
      return asList(text) ?? { refusal: 'beyond-rules' }
    default:
      return inPunctuationMode(punctuated(text, request.text), request.punctuationMode)
  }
}

/** Those within numbers and times are none. */
const SIGNS = /(?:(?<!\p{N})[，。！？；：、,.!?;:]|[，。！？；：、,.!?;:](?!\p{N}))+/gu

export function inPunctuationMode(text: string, mode = 'full'): string {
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
