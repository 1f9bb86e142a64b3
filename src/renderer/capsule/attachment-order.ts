import { parseAttachmentUrl } from '#shared/notes/attachment-url'
import { ATTACHMENT_CARD_CLASS, ATTACHMENT_IMAGE_CLASS } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'

interface PlacedAttachment {
  /** A React key. The same attachment can be in the text several times, so its id wouldn't do. */
  key: string
  attachment: NoteAttachment
}

/**
 * The attachments of a note in the order of its text, repeated if the text shows them repeatedly. Those that
 * the text doesn't show come last.
 */
export function noteAttachmentsInOrder(html: string, attachments: NoteAttachment[]): PlacedAttachment[] {
  if (attachments.length === 0) return []
  const references = new Map<string, number>()
  const placed = referencedIds(html).flatMap(referenced => {
    const attachment = attachments.find(({ id }) => id === referenced)
    if (!attachment) return []
    const { id } = attachment
    const count = (references.get(id) ?? 0) + 1
    references.set(id, count)
    return { key: `${id}#${count}`, attachment }
  })
  const others = attachments.filter(({ id }) => !references.has(id))
  return [...placed, ...others.map(attachment => ({ key: `${attachment.id}#orphan`, attachment }))]
}

function referencedIds(html: string): (string | null | undefined)[] {
  if (!html) return []
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const shown = body.querySelectorAll(`.${ATTACHMENT_CARD_CLASS}[data-att-id], img.${ATTACHMENT_IMAGE_CLASS}`)
  return [...shown].map(element =>
    element.matches('img')
      ? parseAttachmentUrl(element.getAttribute('src'))?.attachmentId
      : element.getAttribute('data-att-id'),
  )
}
