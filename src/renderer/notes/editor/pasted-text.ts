import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'

const LINE_BREAK = /\r\n?|\n/
const EMPTY_LINES = /(?:\r\n?|\n)\s*(?:\r\n?|\n)/

/** Turns each line into a paragraph, also empty lines, which the package would leave out. */
export function textAsLines(text: string, place: ResolvedPos): Slice {
  return paragraphs(
    text.split(LINE_BREAK).map(line => [line]),
    place,
  )
}

/**
 * Turns pasted text into paragraphs. If it has empty lines, like a poem, or indented ones, like an address,
 * only the empty lines separate paragraphs. Otherwise each line becomes a paragraph.
 */
export function textAsParts(text: string, place: ResolvedPos): Slice {
  const lines = text.trimEnd()
  if (!/\n\s/.test(lines)) return textAsLines(text, place)
  return paragraphs(
    lines.split(EMPTY_LINES).map(part => part.split(LINE_BREAK)),
    place,
  )
}

function paragraphs(parts: string[][], place: ResolvedPos): Slice {
  const { schema } = place.doc.type
  const marks = place.marks()
  const content = parts.map(lines => {
    const texts = lines.flatMap((line, index) => [
      ...(index > 0 ? [schema.node('hardBreak')] : []),
      ...(line ? [schema.text(line, marks)] : []),
    ])
    return schema.node('paragraph', null, texts)
  })
  return new Slice(Fragment.from(content), 1, 1)
}
