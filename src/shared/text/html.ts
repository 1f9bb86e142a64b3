// Handles note HTML with regular expressions, without parsing it.

// Matches the start tag of an attachment card. The word boundary excludes the parts of a card, such as
// "note-att-card__name". Attributes contain no ">", since the editor refuses it in the data of a card.
const CARD_START_TAG = /^<div\b[^>]*\sclass="[^">]*\bnote-att-card\b[^">]*"/i
const ATTACHMENT_IMAGE_TAG = /<img\b[^>]*\sclass="[^">]*\bnote-att-image\b[^">]*"[^>]*>/gi

/** Replaces each attachment card up to its own end tag. Keeps a card without an end tag, and all after it. */
export function stripAttachmentCards(html: string, replacement: string): string {
  let result = ''
  let copiedTo = 0
  let cardStart = 0
  let depth = 0
  for (const { 0: tag, 1: slash, index } of html.matchAll(/<(\/?)div\b[^>]*>/gi)) {
    if (depth === 0) {
      if (!CARD_START_TAG.test(tag)) continue
      cardStart = index
      depth = 1
      continue
    }
    depth += slash ? -1 : 1
    if (depth > 0) continue
    result += html.slice(copiedTo, cardStart) + replacement
    copiedTo = index + tag.length
  }
  return result + html.slice(copiedTo)
}

export function stripAttachmentMarkup(html: string, replacement = ''): string {
  return stripAttachmentCards(html, replacement).replace(ATTACHMENT_IMAGE_TAG, () => replacement)
}

/** Whether a stored text is HTML. Old notes and dictations are plain text or Markdown. */
export function isMarkup(text: string): boolean {
  return /^\s*<[a-z]/i.test(text)
}

const NAMED_CHARACTERS: Record<string, string> = {
  nbsp: ' ',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  amp: '&',
}

/**
 * Decodes the characters that notes escape. Decodes only once: "&amp;lt;" becomes the text "&lt;". Other
 * references stay as they are.
 */
export function decodeCharacterReferences(text: string): string {
  return text.replace(
    /&(?:#x([\da-f]+)|#(\d+)|(nbsp|lt|gt|quot|apos|amp));/gi,
    (written, hex?: string, decimal?: string, name?: string) => {
      if (name) return NAMED_CHARACTERS[name.toLowerCase()]!
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : written
    },
  )
}

/** Matches what isn't counted: blanks, and the first half of each character that has two UTF-16 units. */
const UNCOUNTED_UNITS = /\s|[\ud800-\udbff](?=[\udc00-\udfff])/g

export function countNonSpaceChars(text: string): number {
  return text.length - (text.match(UNCOUNTED_UNITS)?.length ?? 0)
}
