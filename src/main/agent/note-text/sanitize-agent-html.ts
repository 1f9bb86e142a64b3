import sanitizeHtml from 'sanitize-html'
import { NOTE_ATTRIBUTES } from '#shared/notes/markdown-renderer'
import {
  ATTACHMENT_CARD_ATTRIBUTES,
  ATTACHMENT_CARD_CLASS,
  ATTACHMENT_CARD_PART_CLASSES,
  ATTACHMENT_IMAGE_CLASS,
  isUnsafeUrl,
  NOTE_HTML_ALLOWED_TAGS,
} from '#shared/notes/note-html'

/** Attributes that are allowed in addition to `NOTE_ATTRIBUTES`, by element. */
const ATTRIBUTES: Record<string, string[]> = {
  a: ['title'],
  img: ['src', 'alt', 'title', 'class'],
  div: ['class', ...ATTACHMENT_CARD_ATTRIBUTES],
  span: ['class'],
  // Checkbox that tells whether a task is done.
  input: ['type', 'checked'],
}

const BOXES = [
  'section',
  'article',
  'header',
  'footer',
  'main',
  'aside',
  'details',
  'summary',
  'dl',
  'dt',
  'dd',
]

const NOTE_NAMES: Record<string, string> = {
  ...{ b: 'strong', i: 'em', strike: 's', del: 's', ins: 'u' },
  ...Object.fromEntries(BOXES.map(name => [name, 'div'])),
}

/**
 * Cleans HTML from the agent, which may come from any web page. Scripts, style sheets and embedded documents
 * are removed with their content. Other elements that notes don't support are replaced by similar ones or by
 * their content.
 */
export function sanitizeAgentHtml(html: string): string {
  return sanitizeHtml(html, {
    allowedTags: [...NOTE_HTML_ALLOWED_TAGS, 'input'],
    nonTextTags: ['script', 'style', 'iframe', 'object', 'embed', 'title'],
    allowedAttributes: false,
    allowedClasses: {
      div: [ATTACHMENT_CARD_CLASS],
      span: ATTACHMENT_CARD_PART_CLASSES,
      img: [ATTACHMENT_IMAGE_CLASS],
    },
    // Turns off the check of URLs by the library: `noteAttributes` checks those in all attributes.
    allowedSchemesAppliedToAttributes: [],
    transformTags: {
      '*': (name, attributes) => {
        const tagName = NOTE_NAMES[name] ?? name
        return { tagName, attribs: noteAttributes(tagName, attributes) }
      },
    },
  })
}

function noteAttributes(tagName: string, attributes: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(attributes).flatMap(([name, value]) => {
      const isKept = ATTRIBUTES[tagName]?.includes(name) && !isUnsafeUrl(value)
      const kept = isKept ? value : NOTE_ATTRIBUTES[tagName]?.[name]?.(value)
      return kept === undefined || kept === null ? [] : [[name, kept]]
    }),
  )
}
