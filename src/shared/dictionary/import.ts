// Reads word lists from files and adds them to the user's dictionary.
import type { UserDictionaryEntry } from '../settings/schema'
import { validateDictionaryTerm } from './terms'

export const MAX_DICTIONARY_ENTRIES = 500
export const MAX_DICTIONARY_FILE_BYTES = 2 * 1024 * 1024

const HEADER_WORDS = new Set([
  'word',
  'words',
  'term',
  'terms',
  'canonical',
  'entry',
  'entries',
  '词条',
  '热词',
  '词汇',
])

/** Declares the `TextDecoder` of pages and Node, so that this file needs the types of neither. */
declare const TextDecoder: new (
  encoding: string,
  options: { fatal: boolean },
) => { decode(bytes: Uint8Array | ArrayBuffer): string }

/**
 * Throws for files that aren't UTF-8, since these would fill the dictionary with garbage. The error message
 * is a translation key.
 */
export function decodeDictionaryFile(bytes: Uint8Array | ArrayBuffer): string {
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    // Refuses Latin text in UTF-16: it is also valid UTF-8, but has a NUL beside every letter.
    if (!text.includes('\0')) return text
  } catch {}
  throw new Error('文件不是 UTF-8 编码的文本')
}

export interface DictionaryImport {
  words: string[]
  invalidCount: number
  duplicateCount: number
}

/** Reads a text with one term in each line, or a table of terms separated by commas or tabs. */
export function parseDictionaryImportText(text: string): DictionaryImport {
  const words = new Map<string, string>()
  let invalidCount = 0
  let duplicateCount = 0
  for (const [position, line] of text
    .replace(/^\uFEFF/, '')
    .split(/\r?\n/)
    .entries()) {
    for (const field of fieldsOfLine(line.trim())) {
      if (!field || (position === 0 && HEADER_WORDS.has(field.toLowerCase()))) continue
      const term = validateDictionaryTerm(field)
      if (!term) invalidCount++
      else if (words.has(term.toLowerCase())) duplicateCount++
      else words.set(term.toLowerCase(), term)
    }
  }
  return { words: [...words.values()], invalidCount, duplicateCount }
}

function fieldsOfLine(line: string): string[] {
  if (line.startsWith('#')) return []
  const isTable = /[,\t]/.test(line) || (line.startsWith('"') && line.endsWith('"'))
  return isTable ? splitCsvFields(line).map(field => field.trim()) : [line]
}

export function splitCsvFields(line: string): string[] {
  const fields = ['']
  // Matches a piece of a table row: a quoted part, in which "" stands for a quote, plain text or a separator.
  for (const { 0: token, 1: quoted } of line.matchAll(/"((?:""|[^"])*)"?|[^",\t]+|[,\t]/g)) {
    if (token === ',' || token === '\t') fields.push('')
    else fields[fields.length - 1] += quoted?.replaceAll('""', '"') ?? token
  }
  return fields
}

export interface DictionaryImportResult {
  entries: UserDictionaryEntry[]
  added: number
  skippedDuplicates: number
  skippedInvalid: number
  skippedLimit: number
}

/**
 * Adds the valid words that aren't in the dictionary yet, until it is full. Existing entries are never
 * changed.
 */
export function mergeDictionaryImport(
  entries: readonly UserDictionaryEntry[],
  words: readonly string[],
  { maxEntries = MAX_DICTIONARY_ENTRIES, now = new Date().toISOString() } = {},
): DictionaryImportResult {
  const result = { entries: [...entries], added: 0, skippedDuplicates: 0, skippedInvalid: 0, skippedLimit: 0 }
  const known = new Set(entries.map(entry => entry.canonical.trim().toLowerCase()))
  for (const word of words) {
    const canonical = validateDictionaryTerm(word)
    if (!canonical) result.skippedInvalid++
    else if (known.has(canonical.toLowerCase())) result.skippedDuplicates++
    else if (result.entries.length >= maxEntries) result.skippedLimit++
    else {
      known.add(canonical.toLowerCase())
      result.entries.push(newDictionaryEntry(canonical, now))
      result.added++
    }
  }
  return result
}

export function newDictionaryEntry(canonical: string, now = new Date().toISOString()): UserDictionaryEntry {
  return {
    alias: null,
    canonical,
    enabled: true,
    source: 'manual',
    createdAt: now,
    updatedAt: now,
    hitCount: 0,
  }
}
