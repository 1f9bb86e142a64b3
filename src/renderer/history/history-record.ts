import type { HistoryEntry } from '#shared/history/records'
import { htmlToText } from '#shared/text/html-to-text'
import { keptRecords } from '../widgets/kept-records'
import { dateLabels } from './date-labels'

/** What the screen shows of an entry, finds and sorts it by. */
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

  /** What came of the dictation, else what was heard of it; empty when it failed without a word. */
  get copyText(): string {
    this.#copyText ??= entryFinalText(this.entry) || this.entry.rawText
    return this.#copyText
  }

  get hasText(): boolean {
    return this.copyText !== ''
  }

  /** Without its sound nothing can come any more. */
  get isTextAwaited(): boolean {
    return this.entry.awaitedLanguage !== undefined && this.entry.hasAudio
  }

  get rowText(): string {
    return this.copyText || this.entry.error || ''
  }

  /** 0 when the date can't be read. */
  get createdMs(): number {
    this.#createdMs ??= Date.parse(this.entry.createdAt) || 0
    return this.#createdMs
  }

  /** In lower case: the text, what was heard where that differs, and the time in every form that is shown. */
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

export const historyRecordsOf = keptRecords((entry: HistoryEntry, locale) => new HistoryRecord(entry, locale))
