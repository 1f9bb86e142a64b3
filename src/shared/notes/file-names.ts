// Makes names for exported files that are valid on every system and unique in their folder.
import { extensionOfName, lastPathSegment } from './attachment-rules'
import type { NoteAttachment } from './records'

const LONGEST_NAME = 80
const MOST_NUMBERED_NAMES = 10_000

const WINDOWS_RESERVED_NAMES = [
  ...['CON', 'PRN', 'AUX', 'NUL'],
  ...Array.from({ length: 9 }, (_, index) => [`COM${index + 1}`, `LPT${index + 1}`]).flat(),
]

export function sanitizeFileName(name: string, fallback = 'note'): string {
  const plain = name
    // Turns full-width forms of forbidden characters into the plain ones, which the next steps remove.
    .normalize('NFKC')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file names must not contain control characters.
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, ' ')
    .replace(/(?<!\S)\.{1,2}(?!\S)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[.\s]+$/, '')
    .replace(/^\.+/, '')
    .trim()
  const fitting = shortened(plain, LONGEST_NAME) || fallback
  return WINDOWS_RESERVED_NAMES.includes(fitting.toUpperCase()) ? `${fitting}_` : fitting
}

interface ExportNameOptions {
  /** Added to the name of the exported file when a file with that name exists. */
  suffix?: string
  fallback?: string
}

/**
 * Turns a note's title into a file name that isn't taken yet. `taken` holds the names in the folder in lower
 * case; the new name is added to it.
 */
export function uniqueExportName(
  name: string,
  taken: Set<string>,
  { suffix, fallback = 'note' }: ExportNameOptions = {},
): string {
  const stem = sanitizeFileName(name, fallback)
  const endings = suffix ? ['', `-${sanitizeFileName(suffix)}`] : ['']
  return takeFirstFree(stem, '', endings, taken)
}

/** Like `uniqueExportName`, but keeps the extension of the file. */
export function uniqueAttachmentName(name: string, taken: Set<string>): string {
  const fileName = lastPathSegment(name) || 'attachment'
  const extension = extensionOfName(fileName)
  const stem = sanitizeFileName(fileName.slice(0, fileName.length - extension.length), 'attachment')
  return takeFirstFree(stem, extension, [''], taken)
}

/**
 * Returns the names that a note's attachments get in an exported folder, by the id of the attachment. The
 * links in the text and the copied files use the same names, so that the links work.
 */
export function bundleAttachmentNames(
  attachments: Pick<NoteAttachment, 'id' | 'fileName' | 'filePath'>[],
): Map<string, string> {
  const taken = new Set<string>()
  return new Map(
    attachments.map(({ id, fileName, filePath }) => {
      // Replaces "#" and "%", which have a meaning of their own in addresses: links to the files would break.
      const name = (fileName || lastPathSegment(filePath)).replace(/[#%]/g, ' ')
      return [id, uniqueAttachmentName(name, taken)]
    }),
  )
}

function takeFirstFree(stem: string, extension: string, endings: string[], taken: Set<string>): string {
  const take = (ending: string) => {
    const name = shortened(stem, LONGEST_NAME - ending.length - extension.length) + ending + extension
    if (taken.has(name.toLowerCase())) return null
    taken.add(name.toLowerCase())
    return name
  }
  for (const ending of endings) {
    const name = take(ending)
    if (name) return name
  }
  for (
    let number = 2;
    ;
    number = number < MOST_NUMBERED_NAMES ? number + 1 : Math.max(Date.now(), number + 1)
  ) {
    const name = take(`-${number}`)
    if (name) return name
  }
}

/** Cuts a text to the given length without splitting a character, and removes dots and blanks at its end. */
function shortened(text: string, length: number): string {
  let short = ''
  for (const character of text) {
    if (short.length + character.length > length) break
    short += character
  }
  return short.replace(/[.\s]+$/, '')
}
