import { changeLanguage } from './language-in-text'
import { ABBREVIATED } from './tidy'

/** Those within numbers, times, file names and abbreviations are none, nor is what a smiley or ".env" begins with. */
const SIGNS = new RegExp(
  [
    String.raw`(?<!\p{N})[，。！？；：、]|[，。！？；：、](?!\p{N})`,
    String.raw`(?<!\s|\.\p{L})[,.!?;:](?![\p{Script=Latin}\p{N}\\/])|(?<=\s)[,.!?;:](?=\s|$)`,
  ].join('|'),
  'gu',
)
const LAST_PERIOD = new RegExp(String.raw`(?<!${ABBREVIATED})[.。]$`, 'u')

export function inPunctuationMode(text: string, mode = 'full'): string {
  switch (mode) {
    case 'no_trailing_period':
      return text.replace(LAST_PERIOD, '')
    case 'space':
      return withoutSigns(text, ' ')
    case 'none':
      return withoutSigns(text, '')
    default:
      return text
  }
}

const withoutSigns = (text: string, inTheirPlace: string) =>
  changeLanguage(text, words =>
    words
      .replace(/[¿¡]/g, '')
      .replace(SIGNS, inTheirPlace)
      .replace(/ {2,}/g, ' ')
      .replace(/ (?=["”’)\]](?:\s|$))/g, ''),
  ).trimEnd()
