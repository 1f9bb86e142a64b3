import type { ClipboardContents } from './clipboard'

export const TEXT_FORMATS = ['UTF8_STRING', 'text/plain;charset=utf-8', 'STRING', 'text/plain', 'TEXT']
export const HTML_FORMAT = 'text/html'
export const PNG_FORMAT = 'image/png'

export interface CopiedContent {
  text?: string
  html?: string
  png?: Uint8Array
}

/** The formats under which programs look for such content. */
export function toClipboardContents({ text, html, png }: CopiedContent): ClipboardContents {
  const contents: ClipboardContents = new Map()
  if (text !== undefined) {
    for (const format of TEXT_FORMATS) {
      contents.set(format, Buffer.from(text, format === 'STRING' ? 'latin1' : 'utf8'))
    }
  }
  if (html !== undefined) contents.set(HTML_FORMAT, Buffer.from(html))
  if (png) contents.set(PNG_FORMAT, png)
  return contents
}

/** Some browsers copy HTML as UTF-16, told by its first two bytes; "STRING" is Latin-1 by its definition. */
export function decodeCopiedText(format: string, bytes: Uint8Array): string {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe
  const encoding = isUtf16 ? 'utf-16le' : format === 'STRING' ? 'latin1' : 'utf-8'
  return new TextDecoder(encoding).decode(bytes).replace(/\0+$/, '')
}
