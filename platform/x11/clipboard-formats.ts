import { pathToFileURL } from 'node:url'
import type { ClipboardContents } from './clipboard'

export const TEXT_FORMATS = ['UTF8_STRING', 'text/plain;charset=utf-8', 'STRING', 'text/plain', 'TEXT']
export const HTML_FORMAT = 'text/html'
export const PNG_FORMAT = 'image/png'
const ADDRESSES_FORMAT = 'text/uri-list'
/**
 * Many file managers accept copied files only in this format. Its first line tells them to copy or to move.
 */
const COPIED_FILES_FORMAT = 'x-special/gnome-copied-files'
export const FILES_FORMATS = [ADDRESSES_FORMAT, COPIED_FILES_FORMAT]

export interface CopiedContent {
  text?: string
  html?: string
  png?: Uint8Array
  /** Paths of the copied files. */
  files?: string[]
}

/**
 * Control characters except tabs and line breaks. They are removed from copied text: an escape character
 * would end the paste in a terminal, which would then run the rest as if the user had typed it.
 */
const CONTROL_CHARACTER = /(?![\t\r\n])\p{Cc}/gu
/**
 * Characters that Latin-1 lacks, replaced by "?" in the format STRING. Cut to one byte, ě would become an
 * escape character.
 */
const BEYOND_LATIN_1 = /[^\0-\xff]/gu

/** Converts content to the clipboard formats in which other programs look for it. */
export function toClipboardContents({ text, html, png, files }: CopiedContent): ClipboardContents {
  const contents: ClipboardContents = new Map()
  if (text !== undefined) {
    const plain = text.replace(CONTROL_CHARACTER, '')
    for (const format of TEXT_FORMATS) contents.set(format, Buffer.from(plain))
    contents.set('STRING', Buffer.from(plain.replace(BEYOND_LATIN_1, '?'), 'latin1'))
  }
  if (html !== undefined) contents.set(HTML_FORMAT, Buffer.from(html))
  if (png) contents.set(PNG_FORMAT, png)
  if (files) {
    const addresses = files.map(file => pathToFileURL(file).href)
    contents.set(ADDRESSES_FORMAT, Buffer.from(addresses.map(address => `${address}\r\n`).join('')))
    contents.set(COPIED_FILES_FORMAT, Buffer.from(['copy', ...addresses].join('\n')))
  }
  return contents
}

/**
 * Decodes text from the clipboard. Some browsers copy HTML as UTF-16, recognisable by the first two bytes.
 * The format "STRING" is Latin-1 by definition.
 */
export function decodeCopiedText(format: string, bytes: Uint8Array): string {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe
  const encoding = isUtf16 ? 'utf-16le' : format === 'STRING' ? 'latin1' : 'utf-8'
  return new TextDecoder(encoding).decode(bytes).replace(/\0+$/, '')
}
