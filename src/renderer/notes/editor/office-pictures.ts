import { PICTURE_FILES } from '#shared/notes/copied-pictures'
import type { Uploads } from './uploads'

/**
 * For a text that is being pasted: makes the pictures that an office program has copied with it files of the note. A busy disk
 * takes seconds to store them, so the text doesn't wait for that.
 */
export async function bringOfficePictures(uploads: Uploads, html: string): Promise<void> {
  const addresses = html.match(PICTURE_FILES)
  if (!addresses) return
  const { api, editor, sessionId, reportFailure } = uploads
  const stored = await api.storeCopiedPictures(sessionId).catch(() => null)
  if (!stored || editor.isDestroyed) return

  const storedAs = new Map(addresses.map((address, index) => [address, stored[index]]))
  const { doc, tr } = editor.state
  doc.descendants((node, place) => {
    const address = node.type.name === 'image' && storedAs.get(node.attrs.src)
    if (address) tr.setNodeAttribute(place, 'src', address)
  })
  // What the user undoes is the paste.
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
  if (stored.includes(null)) reportFailure('insert-failed')
}
