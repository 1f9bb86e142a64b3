import { parseAttachmentUrl } from '#shared/notes/attachment-url'
import { ATTACHMENT_CARD_CLASS, ATTACHMENT_IMAGE_CLASS } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'

interface PlacedAttachment {
  /** No other entry of the note has it. */
  key: string
  attachment: NoteAttachment
}

/** The files of a note as often and in the order in which its text shows them, then those that it doesn't show. */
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
