// Cleans up transcripts without the back end, for example when the text of a dictation wasn't polished.
import type { UserSettings } from '../settings/schema'

type PunctuationStyle = UserSettings['punctuationStyle']

const FILLER_BETWEEN_BLANKS = /(?:^|\s)(?:嗯|啊|呃|其实|就是)(?=\s|$)/g

/**
 * Removes Chinese filler words that stand between blanks. English ones stay: "like" and "you know" are as
 * often ordinary words.
 */
export function removeFillerWords(text: string): string {
  return collapseBlanks(text.replace(FILLER_BETWEEN_BLANKS, ' '))
}

export function applyLocalPunctuation(text: string, style: PunctuationStyle): string {
  const joined = text.replace(/\s+(?=[,!?，。！？]|\.(?!\w))/g, '').trim()
  if (style === 'minimal') return collapseBlanks(joined.replace(/[，。！？；：、…—,.!?;:]/g, ''))
  if (/[.!?。！？…]$/.test(joined)) return joined
  return joined + (/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(joined) ? '。' : '.')
}

export interface LocalCleanupOptions {
  fillerFilter: boolean
  punctuationStyle: PunctuationStyle
}

export function cleanTranscriptLocally(transcript: string, options: LocalCleanupOptions): string {
  const spoken = transcript.replace(/<\|[^|]*\|>/g, '').trim()
  const kept = options.fillerFilter ? removeFillerWords(spoken) : spoken
  return kept && collapseBlanks(applyLocalPunctuation(kept, options.punctuationStyle))
}

function collapseBlanks(text: string): string {
  return text.replace(/\s{2,}/g, ' ').trim()
}
