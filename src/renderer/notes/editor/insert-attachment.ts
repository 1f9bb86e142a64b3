import type { Editor } from '@tiptap/core'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'

/** Puts a file of the note into its text, at the cursor or at a place that was kept. */
export function insertAttachment(
  editor: Editor,
  sessionId: string,
  attachment: NoteAttachment,
  place: number = editor.state.selection.from,
): void {
  const { id, kind, fileName, mimeType, sizeBytes } = attachment
  const node =
    kind === 'image'
      ? { type: 'image', attrs: { src: buildAttachmentUrl(sessionId, attachment), alt: fileName } }
      : { type: 'attachmentCard', attrs: { attachmentId: id, sessionId, fileName, mimeType, sizeBytes } }
  editor.chain().focus().insertContentAt(place, node).run()
}

/** Source text for `t`. */
export function attachmentFailureText(reason: string): string {
  if (reason === 'size-exceeded') return '附件超过大小上限'
  return reason === 'blocked-extension' ? '不支持的文件类型' : '插入附件失败'
}
