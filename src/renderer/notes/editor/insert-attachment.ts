import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'

/**
 * Inserts a file into the text of its note, behind the selection or at `keptPlace`. Returns the position
 * below the file. A cursor that was at the place of insertion moves there.
 */
export function insertAttachment(
  editor: Editor,
  sessionId: string,
  attachment: NoteAttachment,
  keptPlace?: number,
): number {
  if (keptPlace === undefined) editor.commands.focus()
  const { schema, selection, tr } = editor.state
  const place = keptPlace ?? selection.to
  const { id, kind, fileName, mimeType, sizeBytes } = attachment
  const block =
    kind === 'image'
      ? schema.node('image', { src: buildAttachmentUrl(sessionId, attachment), alt: fileName })
      : schema.node('attachmentCard', { attachmentId: id, sessionId, fileName, mimeType, sizeBytes })
  const behind = insertBlock(tr, place, block)
  if (selection.to === place) tr.setSelection(TextSelection.near(tr.doc.resolve(behind)))
  editor.view.dispatch(tr.scrollIntoView())
  return behind
}

/** Inserts a block. Within a paragraph or at its ends, there is always a line below it to write on. */
function insertBlock(tr: Transaction, place: number, block: Node): number {
  const $place = tr.doc.resolve(place)
  const { parent, parentOffset } = $place
  if (!parent.isTextblock) {
    tr.insert(place, block)
    return place + block.nodeSize
  }
  const index = $place.index(-1)
  if (parentOffset === 0 && $place.node(-1).canReplaceWith(index, index, block.type)) {
    tr.insert($place.before(), block)
    return place + block.nodeSize
  }
  if (parentOffset === parent.content.size) {
    const line = tr.doc.type.schema.node('paragraph')
    tr.insert($place.after(), [block, line])
    return $place.after() + block.nodeSize + 1
  }
  tr.split(place).insert(place + 1, block)
  return place + block.nodeSize + 2
}

/** Translation key for the reason why a file could not be added. */
export function attachmentFailureText(reason: string): string {
  if (reason === 'size-exceeded') return '附件超过大小上限'
  return reason === 'blocked-extension' ? '不支持的文件类型' : '插入附件失败'
}
