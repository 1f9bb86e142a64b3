import type { Editor } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { storedAttachmentExtension } from '#shared/notes/attachment-rules'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import { attachmentOf, placesOfAttachment } from './attachment-nodes'
import { uploadNoteFile } from './upload-file'
import type { Uploads } from './uploads'

interface ForeignFile {
  source: AttachmentRequest
  address: string
  fileName: string
}

/**
 * Pictures and files that were copied from another note stand in that one's folder, and would be gone with it. They are
 * shown at once, and become files of this note as soon as they are copied.
 */
export function adoptAttachments(uploads: Uploads, { content }: Slice): void {
  const files = new Map<string, ForeignFile>()
  content.descendants(node => {
    const source = attachmentOf(node)
    if (source && source.sessionId !== uploads.sessionId) {
      files.set(source.attachmentId, { source, ...storedFile(node, source) })
    }
  })
  for (const file of files.values()) void adopt(uploads, file)
}

function storedFile({ type, attrs }: Node, { sessionId, attachmentId }: AttachmentRequest) {
  if (type.name === 'image') return { address: attrs.src as string, fileName: attrs.alt || 'image' }
  const { fileName } = attrs as { fileName: string }
  const filePath = attachmentId + storedAttachmentExtension(fileName)
  return { address: buildAttachmentUrl(sessionId, { id: attachmentId, fileName, filePath }), fileName }
}

async function adopt({ api, editor, sessionId, reportFailure }: Uploads, file: ForeignFile): Promise<void> {
  try {
    const response = await fetch(file.address)
    if (!response.ok) throw new Error(`It is gone: ${response.status}`)
    const content = await response.blob()
    const copy = new File([content], file.fileName, { type: content.type })
    const result = await uploadNoteFile(api, { sessionId, file: copy })
    if (!result.ok) reportFailure(result.reason)
    else if (!editor.isDestroyed) leadTo(editor, sessionId, file.source, result.attachment)
  } catch {
    reportFailure('insert-failed')
  }
}

function leadTo(editor: Editor, sessionId: string, source: AttachmentRequest, copy: NoteAttachment): void {
  const { doc, tr } = editor.state
  for (const place of placesOfAttachment(doc, source)) {
    if (doc.nodeAt(place)!.type.name === 'image') {
      tr.setNodeAttribute(place, 'src', buildAttachmentUrl(sessionId, copy))
    } else tr.setNodeAttribute(place, 'sessionId', sessionId).setNodeAttribute(place, 'attachmentId', copy.id)
  }
  // What the user undoes is the paste.
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
}
