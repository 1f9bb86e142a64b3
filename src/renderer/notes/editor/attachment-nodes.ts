import type { Node } from '@tiptap/pm/model'
import { parseAttachmentUrl } from '#shared/notes/attachment-url'
import type { AttachmentRequest } from '#shared/notes/requests'

/** The file that a node shows; `null` for any other node, such as a picture from the web. */
export function attachmentOf({ type, attrs }: Node): AttachmentRequest | null {
  const { sessionId, attachmentId } = (type.name === 'image' ? parseAttachmentUrl(attrs.src) : attrs) ?? {}
  return sessionId && attachmentId ? { sessionId, attachmentId } : null
}

export function isSameAttachment(one: AttachmentRequest | null, other: AttachmentRequest): boolean {
  return one?.sessionId === other.sessionId && one.attachmentId === other.attachmentId
}

/** Positions of a file in the text, which may show it more than once. */
export function placesOfAttachment(doc: Node, attachment: AttachmentRequest): number[] {
  const places: number[] = []
  doc.descendants((node, place) => {
    if (isSameAttachment(attachmentOf(node), attachment)) places.push(place)
    return !node.isTextblock
  })
  return places
}
