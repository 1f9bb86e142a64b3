const ENCODING_MARKS: [string, Buffer][] = [
  ['utf-16le', Buffer.from([0xff, 0xfe])],
  ['utf-16be', Buffer.from([0xfe, 0xff])],
]

/** The text of a file that says at most at its beginning how it is encoded. Old Chinese programs write GB 18030. */
export function decodeText(bytes: Buffer): string {
  const marked = ENCODING_MARKS.find(([, mark]) => bytes.subarray(0, mark.length).equals(mark))
  const text = new TextDecoder(marked?.[0]).decode(bytes)
  // A text with a few broken bytes is still what it seems.
  if (marked || count(/\ufffd/g, text) <= count(/[^\0-\x7f\ufffd]/g, text)) return text
  const european = decodeEuropean(bytes)
  // Its accents stand alone, while each Chinese character takes two bytes.
  if (!/[^\0-\x7f]{4}/.test(european)) return european
  const chinese = new TextDecoder('gb18030').decode(bytes)
  return chinese.includes('\ufffd') ? european : chinese
}

/** Windows-1252. Node takes that for Latin-1, where quotation marks and dashes are missing; its neighbour has them, too. */
function decodeEuropean(bytes: Buffer): string {
  const neighbour = new TextDecoder('windows-1254')
  return bytes
    .toString('latin1')
    .replace(/[\x80-\x9f]+/g, signs => neighbour.decode(Buffer.from(signs, 'latin1')))
}

function count(pattern: RegExp, text: string): number {
  return text.match(pattern)?.length ?? 0
}
