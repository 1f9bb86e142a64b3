const ENCODING_MARKS: [string, Buffer][] = [
  ['utf-16le', Buffer.from([0xff, 0xfe])],
  ['utf-16be', Buffer.from([0xfe, 0xff])],
]

/** Decodes a text in UTF-8, UTF-16 with byte order mark, Windows-1252, or GB 18030 (old Chinese programs). */
export function decodeText(bytes: Buffer): string {
  const marked = ENCODING_MARKS.find(([, mark]) => bytes.subarray(0, mark.length).equals(mark))
  const text = new TextDecoder(marked?.[0]).decode(bytes)
  // Try other encodings only if there is no UTF-16 byte order mark and most special characters are
  // unreadable.
  if (marked || count(/\ufffd/g, text) <= count(/[^\0-\x7f\ufffd]/g, text)) return text
  const european = decodeEuropean(bytes)
  // Try Chinese only for four special characters in a row: in European texts, they mostly stand alone.
  if (!/[^\0-\x7f]{4}/.test(european)) return european
  const chinese = new TextDecoder('gb18030').decode(bytes)
  return chinese.includes('\ufffd') ? european : chinese
}

/**
 * Decodes Windows-1252. Node takes it for Latin-1, which lacks quotation marks and dashes. Windows-1254 has
 * them in the same places, so it decodes these.
 */
function decodeEuropean(bytes: Buffer): string {
  const neighbour = new TextDecoder('windows-1254')
  return bytes
    .toString('latin1')
    .replace(/[\x80-\x9f]+/g, signs => neighbour.decode(Buffer.from(signs, 'latin1')))
}

function count(pattern: RegExp, text: string): number {
  return text.match(pattern)?.length ?? 0
}
