import { PICTURE_FILES } from '#shared/notes/copied-pictures'
import type { Uploads } from './uploads'

/**
 * Stores the pictures that an office program has copied with a text as files of the note, while the text is
 * being pasted. A busy disk takes seconds for that, so the text doesn't wait.
 */
export async function bringOfficePictures(uploads: Uploads, html: string): Promise<void> {
  const addresses = html.match(PICTURE_FILES)
  if (!addresses) return
  const { api, editor, sessionId, reportFailure } = uploads
  const stored = await api.storeCopiedPictures(sessionId).catch(() => null)
  if (!stored) return
  // The note was closed meanwhile, and still shows files that the office program deletes when it ends.
  if (editor.isDestroyed) return reportFailure('insert-failed')

  const storedAs = new Map(addresses.map((address, index) => [address, stored[index]]))
  const { doc, tr } = editor.state
  doc.descendants((node, place) => {
    const address = node.type.name === 'image' && storedAs.get(node.attrs.src)
    if (address) tr.setNodeAttribute(place, 'src', address)
  })
  // Leaves the new addresses of the pictures out of the undo history: undo should revert the paste itself.
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
  if (stored.includes(null)) reportFailure('insert-failed')
}
