// Names of exported files: right on every system, and each of them once in its folder.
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
    // Full-width forms of forbidden characters become the plain ones.
    .normalize('NFKC')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them.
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
  /** Tells a second file of the same name apart. */
  suffix?: string
  fallback?: string
}

/** `taken` holds the names in the folder in lower case, and gets the new one. */
export function uniqueExportName(
  name: string,
  taken: Set<string>,
  { suffix, fallback = 'note' }: ExportNameOptions = {},
): string {
  const stem = sanitizeFileName(name, fallback)
  const endings = suffix ? ['', `-${sanitizeFileName(suffix)}`] : ['']
  return takeFirstFree(stem, '', endings, taken)
}

/** As `uniqueExportName`, for a file whose extension has to stay. */
export function uniqueAttachmentName(name: string, taken: Set<string>): string {
  const fileName = lastPathSegment(name) || 'attachment'
  const extension = extensionOfName(fileName)
  const stem = sanitizeFileName(fileName.slice(0, fileName.length - extension.length), 'attachment')
  return takeFirstFree(stem, extension, [''], taken)
}

/**
 * What the files of a note are called in an exported folder, by the id of the attachment. Links and copied files both
 * take their names from here, so that they agree.
 */
export function bundleAttachmentNames(
  attachments: Pick<NoteAttachment, 'id' | 'fileName' | 'filePath'>[],
): Map<string, string> {
  const taken = new Set<string>()
  return new Map(
    attachments.map(({ id, fileName, filePath }) => {
      // Other viewers read these two as part of an address.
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

/** At whole characters, without a dot or a blank at the end. */
function shortened(text: string, length: number): string {
  let short = ''
  for (const character of text) {
    if (short.length + character.length > length) break
    short += character
  }
  return short.replace(/[.\s]+$/, '')
}
