import { normalizePhraseShortcut, normalizePhraseText } from '#shared/phrases/records'

interface BatchPhraseParse {
  items: { text: string; shortcut: string | null }[]
  /** Number of lines that have content, but no valid phrase. */
  skippedInvalid: number
}

/** Reads one phrase from each line. A tab separates the phrase from its input code. */
export function parseBatchPhrases(lines: string): BatchPhraseParse {
  const parsed: BatchPhraseParse = { items: [], skippedInvalid: 0 }
  for (const line of lines.split(/\r?\n/)) {
    if (!line.trim()) continue
    const tab = line.lastIndexOf('\t')
    const hasCode = line.slice(0, Math.max(tab, 0)).trim() !== ''
    const text = normalizePhraseText(hasCode ? line.slice(0, tab) : line)
    if (text === null) parsed.skippedInvalid++
    else parsed.items.push({ text, shortcut: hasCode ? normalizePhraseShortcut(line.slice(tab + 1)) : null })
  }
  return parsed
}
