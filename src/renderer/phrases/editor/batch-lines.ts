import { normalizePhraseShortcut, normalizePhraseText } from '#shared/phrases/records'

interface BatchPhraseParse {
  items: { text: string; shortcut: string | null }[]
  /** Lines that hold something, but no phrase. */
  skippedInvalid: number
}

/** A phrase a line; after a tab its input code. */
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
