/// <reference path="../web/domino.d.ts" />
import { createDocument, type PageElement } from '@mixmark-io/domino'
import { buildAttachmentUrl, parseAttachmentUrl } from '#shared/notes/attachment-url'
import { ATTACHMENT_CARD_CLASS } from '#shared/notes/note-html'
import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'

/** Lists the files in a text that belong to other notes, for example after notes were merged. */
export function listForeignFiles(html: string, sessionId: string): AttachmentRequest[] {
  const files = elementsWithFile(createDocument(html, true).body).map(({ file }) => file)
  const foreign = files.filter(file => file.sessionId !== sessionId)
  return [...new Map(foreign.map(file => [file.attachmentId, file])).values()]
}

/** Replaces files in a text by their copies. `copies` has them by the id of the original file. */
export function showCopies(
  html: string,
  sessionId: string,
  copies: ReadonlyMap<string, NoteAttachment>,
): string {
  const { body } = createDocument(html, true)
  for (const { element, file } of elementsWithFile(body)) {
    const copy = copies.get(file.attachmentId)
    if (!copy) continue
    if (element.localName === 'img') element.setAttribute('src', buildAttachmentUrl(sessionId, copy))
    else {
      element.setAttribute('data-att-id', copy.id)
      element.setAttribute('data-att-session', sessionId)
    }
  }
  return body.innerHTML
}

function elementsWithFile(body: PageElement): { element: PageElement; file: AttachmentRequest }[] {
  return Array.from(body.querySelectorAll(`img, .${ATTACHMENT_CARD_CLASS}`)).flatMap(element => {
    const address = parseAttachmentUrl(element.getAttribute('src'))
    const sessionId = address?.sessionId ?? element.getAttribute('data-att-session')
    const attachmentId = address?.attachmentId ?? element.getAttribute('data-att-id')
    return sessionId && attachmentId ? [{ element, file: { sessionId, attachmentId } }] : []
  })
}
