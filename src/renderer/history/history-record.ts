import type { HistoryEntry } from '#shared/history/records'
import { htmlToText } from '#shared/text/html-to-text'
import { cachedRecords } from '../widgets/cached-records'
import { dateLabels } from './date-labels'

/** A history entry with the values that the screen shows, searches and sorts by. */
export class HistoryRecord {
  readonly entry: HistoryEntry
  readonly #locale: string
  #copyText: string | undefined
  #createdMs: number | undefined
  #searchText: string | undefined

  constructor(entry: HistoryEntry, locale: string) {
    this.entry = entry
    this.#locale = locale
  }

  get sessionId(): string {
    return this.entry.sessionId
  }

  /** The final text, else the transcript; empty when there is neither. */
  get copyText(): string {
    this.#copyText ??= entryFinalText(this.entry) || this.entry.rawText
    return this.#copyText
  }

  get hasText(): boolean {
    return this.copyText !== ''
  }

  /** Whether the recording will be turned into text once the speech model for its language is installed. */
  get isTextAwaited(): boolean {
    return this.entry.awaitedLanguage !== undefined && this.entry.hasAudio
  }

  get rowText(): string {
    return this.copyText || this.entry.error || ''
  }

  /** When the dictation took place, in milliseconds since 1970; 0 when the date can't be read. */
  get createdMs(): number {
    this.#createdMs ??= Date.parse(this.entry.createdAt) || 0
    return this.#createdMs
  }

  /**
   * What a search looks through, in lower case: the text or else the error, the transcript if AI corrected
   * it, and the time in every form that is shown.
   */
  get searchText(): string {
    const { corrected, rawText } = this.entry
    this.#searchText ??= [
      this.rowText,
      corrected ? rawText : '',
      dateLabels(this.#locale).searched(this.createdMs),
    ]
      .join('\n')
      .toLowerCase()
    return this.#searchText
  }
}

function entryFinalText({ deliveredText, finalText, outputMode }: HistoryEntry): string {
  return deliveredText ?? (outputMode === 'structure' ? htmlToText(finalText) : finalText)
}

export const historyRecordsOf = cachedRecords(
  (entry: HistoryEntry, locale) => new HistoryRecord(entry, locale),
)
