import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import type { PageApi } from '../../base/bridge/desktop-api'
import { storeEmbeddedPictures } from '../embedded-pictures'
import { insertAttachment } from './insert-attachment'
import { uploadNoteFile } from './upload-file'

/** The note to which the functions below add files, with its editor. */
export interface Uploads {
  api: PageApi
  editor: Editor
  sessionId: string
  reportFailure: (reason: string) => void
}

/** Adds files to the text at a position. Each appears as soon as it is stored, behind the one before. */
export async function uploadFiles(uploads: Uploads, files: File[], position: number): Promise<void> {
  const place = followPlace(uploads.editor, position)
  await Promise.all(files.map(file => uploadFile(uploads, file, place)))
  place.stop()
}

/** Pastes a web page or a Markdown text, once the pictures that are embedded in it are files of the note. */
export async function pasteWithPictures(
  uploads: Uploads,
  copied: string,
  readHtml = (text: string) => text,
): Promise<void> {
  const { api, editor, sessionId, reportFailure } = uploads
  const { text, failCount } = await storeEmbeddedPictures(api, sessionId, copied)
  if (editor.isDestroyed || !editor.isEditable) return reportFailure('insert-failed')
  editor.view.pasteHTML(readHtml(text))
  if (failCount > 0) reportFailure('insert-failed')
}

async function uploadFile(uploads: Uploads, file: File, place: FollowedPlace): Promise<void> {
  const { api, editor, sessionId, reportFailure } = uploads
  const result = await uploadNoteFile(api, { sessionId, file }).catch(() => null)
  if (!result?.ok) return reportFailure(result?.reason ?? 'insert-failed')
  const { attachment } = result
  if (!editor.isDestroyed && editor.isEditable) {
    place.position = insertAttachment(editor, sessionId, attachment, place.position)
  } else {
    // The note was closed or locked during the upload: remove the file again, since nothing would link to it.
    reportFailure('insert-failed')
    await api.removeNoteAttachment({ sessionId, attachmentId: attachment.id }).catch(() => {})
  }
}

interface FollowedPlace {
  position: number
  stop: () => void
}

/** Keeps track of a position while the user types before or behind it. */
function followPlace(editor: Editor, position: number): FollowedPlace {
  const follow = ({ transaction }: { transaction: Transaction }) => {
    place.position = transaction.mapping.map(place.position)
  }
  const place = { position, stop: () => void editor.off('transaction', follow) }
  editor.on('transaction', follow)
  return place
}
