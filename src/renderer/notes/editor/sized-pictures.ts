import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NoteAttachment } from '#shared/notes/records'
import { attachmentOf } from './attachment-nodes'

export type PictureSizes = (attachmentId: string) => Pick<NoteAttachment, 'width' | 'height'> | undefined

/** Gives pictures their size before they are loaded, so that the text doesn't jump while the user reads. */
export function sizedPictures(sizeOf: PictureSizes): Extension {
  const draw = (node: Node) => {
    const { dom } = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node))
    const picture = dom as HTMLImageElement
    const attachment = attachmentOf(node)
    const size = attachment && sizeOf(attachment.attachmentId)
    if (size?.width && size.height) Object.assign(picture, { width: size.width, height: size.height })
    return { dom: picture }
  }
  return Extension.create({
    name: 'sizedPictures',
    addProseMirrorPlugins: () => [new Plugin({ props: { nodeViews: { image: draw } } })],
  })
}
