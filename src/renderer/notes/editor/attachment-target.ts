import { parseAttachmentUrl } from '#shared/notes/attachment-url'
import { ATTACHMENT_CARD_CLASS, ATTACHMENT_IMAGE_CLASS } from '#shared/notes/note-html'
import type { AttachmentRequest } from '#shared/notes/requests'

export interface AttachmentTarget extends AttachmentRequest {
  kind: 'image' | 'file'
  fileName: string
}

/** The file of a note that is shown at an element, as a picture or a card; `null` when there is none. */
export function attachmentTargetFromElement(element: Element): AttachmentTarget | null {
  const image = element.closest<HTMLImageElement>(`img.${ATTACHMENT_IMAGE_CLASS}`)
  if (image) {
    const address = parseAttachmentUrl(image.getAttribute('src'))
    if (!address) return null
    const { sessionId, attachmentId, fileName } = address
    return { kind: 'image', sessionId, attachmentId, fileName: image.alt || fileName }
  }
  const card = element.closest<HTMLElement>(`.${ATTACHMENT_CARD_CLASS}`)
  const { attId: attachmentId, attSession: sessionId, fileName } = card?.dataset ?? {}
  if (!attachmentId || !sessionId) return null
  const shownName = card!.querySelector(`.${ATTACHMENT_CARD_CLASS}__name`)?.textContent.trim()
  return { kind: 'file', sessionId, attachmentId, fileName: fileName || shownName || '' }
}
