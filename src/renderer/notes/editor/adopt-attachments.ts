import type { Editor } from '@tiptap/core'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import { attachmentOf, placesOfAttachment } from './attachment-nodes'
import { copyAttachment } from './copy-attachment'
import type { Uploads } from './uploads'

/**
 * Copies pictures and files that were pasted from another note into this one. They are visible at once, and
 * lead to the copies as soon as those exist. `underWay` has the ids of files that are being copied.
 */
export function adoptAttachments(uploads: Uploads, underWay: Set<string>): void {
  const { editor, sessionId } = uploads
  editor.state.doc.descendants(node => {
    const source = attachmentOf(node)
    if (!source || source.sessionId === sessionId || underWay.has(source.attachmentId)) return
    underWay.add(source.attachmentId)
    void copyAttachment(uploads, source).then(copy => {
      underWay.delete(source.attachmentId)
      if (copy && !editor.isDestroyed) linkToCopy(editor, sessionId, source, copy)
    })
  })
}

function linkToCopy(
  editor: Editor,
  sessionId: string,
  source: AttachmentRequest,
  copy: NoteAttachment,
): void {
  const { doc, tr } = editor.state
  for (const place of placesOfAttachment(doc, source)) {
    if (doc.nodeAt(place)!.type.name === 'image') {
      tr.setNodeAttribute(place, 'src', buildAttachmentUrl(sessionId, copy))
    } else tr.setNodeAttribute(place, 'sessionId', sessionId).setNodeAttribute(place, 'attachmentId', copy.id)
  }
  // Leaves the new addresses of the files out of the undo history: undo should revert the paste itself.
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
}
