import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NoteAttachment } from '#shared/notes/records'
import { attachmentOf } from './attachment-nodes'

type PictureSize = Pick<NoteAttachment, 'width' | 'height'>

/** Pictures take the room they need before they are loaded, so that no text jumps away from its reader. */
export function sizedPictures(sizeOf: (attachmentId: string) => PictureSize | undefined): Extension {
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
