// The subset of HTML in which the texts of notes are stored.

export const NOTE_HTML_ALLOWED_TAGS = [
  ...['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'li', 'blockquote', 'code', 'pre'],
  ...['strong', 'em', 's', 'u', 'br', 'hr', 'a', 'table', 'thead', 'tbody', 'tr', 'th', 'td'],
  ...['img', 'div', 'span'],
]

export const NOTE_LINK_SCHEMES = ['http', 'https', 'mailto', 'tel']
export const NOTE_IMAGE_SCHEMES = ['http', 'https', 'nuv-note-attachment']

export const ATTACHMENT_IMAGE_CLASS = 'note-att-image'
export const ATTACHMENT_CARD_CLASS = 'note-att-card'
export const ATTACHMENT_CARD_PART_CLASSES = ['icon', 'meta', 'name', 'sub'].map(
  part => `${ATTACHMENT_CARD_CLASS}__${part}`,
)
export const ATTACHMENT_CARD_ATTRIBUTES = [
  'data-att-id',
  'data-att-session',
  'data-file-name',
  'data-mime',
  'data-size',
]

export function isAllowedNoteTag(tag: string): boolean {
  return NOTE_HTML_ALLOWED_TAGS.includes(tag)
}

/** Whether a note may contain a link to this address: a relative one, or one with a harmless scheme. */
export function isSafeNoteLinkHref(href: string | null | undefined): boolean {
  const address = unmaskedAddress(href ?? '')
  if (!address || address.startsWith('//')) return false
  const scheme = schemeOf(address)
  return scheme === null || NOTE_LINK_SCHEMES.includes(scheme)
}

export function isSafeExternalLink(href: string | null | undefined): boolean {
  return isSafeNoteLinkHref(href) && schemeOf(unmaskedAddress(href ?? '')) !== null
}

export function isSafeNoteImageSrc(src: string | null | undefined): boolean {
  return NOTE_IMAGE_SCHEMES.includes(schemeOf(unmaskedAddress(src ?? '')) ?? '')
}

function schemeOf(address: string): string | null {
  return address.match(/^([a-z][a-z0-9+.-]*):/i)?.[1]?.toLowerCase() ?? null
}

/** Decodes an address as browsers read it, even if it was percent-encoded up to three times. */
function unmaskedAddress(address: string): string {
  let unmasked = asBrowsersRead(address)
  for (let round = 0; round < 3; round++) {
    const decoded = asBrowsersRead(percentDecoded(unmasked))
    if (decoded === unmasked) break
    unmasked = decoded
  }
  return unmasked
}

// Changes an address as browsers do: removes tabs and line breaks, and control characters and blanks at both
// ends, and replaces backslashes with slashes.
function asBrowsersRead(address: string): string {
  return address
    .replace(/[\t\n\r]/g, '')
    .replace(/^[\p{Cc}\s]+|[\p{Cc}\s]+$/gu, '')
    .replaceAll('\\', '/')
}

export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Returns the first class that names a code language, such as "language-js"; `null` without one. */
export function codeLanguageClass(classes: string | null | undefined): string | null {
  const names = (classes ?? '').split(/\s+/).map(name => name.match(/^language-(.*)$/i)?.[1])
  const language = names.find(name => name !== undefined && isCodeLanguage(name))
  return language === undefined ? null : `language-${language}`
}

export function isCodeLanguage(name: string): boolean {
  return /^[a-z0-9#+-]{1,32}$/i.test(name)
}

export function isPositiveIntegerText(text: string | null | undefined): boolean {
  return /^[1-9]\d*$/.test(text ?? '')
}

/**
 * Whether an attribute value would run a script if a browser used it as an address. `value` is written as in
 * HTML source, where characters can be escaped.
 */
export function isUnsafeUrl(value: string): boolean {
  const address = value
    .replace(/&#(?:x([0-9a-f]+)|(\d+));?/gi, (written, hex?: string, decimal?: string) => {
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : written
    })
    .replace(/&colon;/gi, ':')
    .replace(/&(?:tab|newline);/gi, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters can hide a scheme.
    .replace(/[\x00-\x20]/g, '')
  return /^(?:(?:javascript|vbscript):|data:text\/html)/i.test(address)
}
