const ENCODING_MARKS: [string, Buffer][] = [
  ['utf-16le', Buffer.from([0xff, 0xfe])],
  ['utf-16be', Buffer.from([0xfe, 0xff])],
]

/** The text of a file that says at most at its beginning how it is encoded. Old Chinese programs write GB 18030. */
export function decodeText(bytes: Buffer): string {
  const marked = ENCODING_MARKS.find(([, mark]) => bytes.subarray(0, mark.length).equals(mark))
  const text = new TextDecoder(marked?.[0]).decode(bytes)
  // A text with a few broken bytes is still what it seems.
  if (marked || count(/\ufffd/g, text) <= count(/\p{sc=Han}/gu, text)) return text
  const chinese = new TextDecoder('gb18030').decode(bytes)
  // The accents of European texts stand alone: read like this, they give single characters.
  return !chinese.includes('\ufffd') && /\p{sc=Han}{2}/u.test(chinese) ? chinese : text
}

function count(pattern: RegExp, text: string): number {
  return text.match(pattern)?.length ?? 0
}
