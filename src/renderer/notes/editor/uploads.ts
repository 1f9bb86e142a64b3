import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import type { PageApi } from '../../base/bridge/desktop-api'
import { insertAttachment } from './insert-attachment'
import { uploadNoteFile } from './upload-file'

/** What adding files to the text of a note needs. */
export interface Uploads {
  api: PageApi
  editor: Editor
  sessionId: string
  reportFailure: (reason: string) => void
}

/** Each file comes into the text as soon as it is stored, at the place that was meant. */
export function uploadFiles(uploads: Uploads, files: Iterable<File>, place: number): void {
  for (const file of files) void uploadFile(uploads, file, place)
}

async function uploadFile({ api, editor, sessionId, reportFailure }: Uploads, file: File, place: number) {
  const followedPlace = followPlace(editor, place)
  const result = await uploadNoteFile(api, { sessionId, file }).catch(() => null)
  const position = followedPlace.stop()
  // Another note has an editor of its own.
  const canInsert = !editor.isDestroyed && editor.isEditable
  if (result?.ok) {
    if (canInsert) insertAttachment(editor, sessionId, result.attachment, position)
    else await api.removeNoteAttachment({ sessionId, attachmentId: result.attachment.id }).catch(() => {})
  } else if (canInsert) reportFailure(result?.reason ?? 'insert-failed')
}

/** The user writes on meanwhile, before it or behind it. */
function followPlace(editor: Editor, place: number) {
  const follow = ({ transaction }: { transaction: Transaction }) => {
    place = transaction.mapping.map(place)
  }
  editor.on('transaction', follow)
  return {
    stop() {
      editor.off('transaction', follow)
      return place
    },
  }
}
