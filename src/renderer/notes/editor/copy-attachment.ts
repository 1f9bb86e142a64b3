import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import type { PageApi } from '../../base/bridge/desktop-api'

export interface CopyingNote {
  api: Pick<PageApi, 'copyNoteAttachment'>
  sessionId: string
  reportFailure: (reason: string) => void
}

/**
 * Copies a file of another note into this one. Files are deleted with their note, so each note that shows a
 * file needs a copy of its own.
 */
export async function copyAttachment(
  { api, sessionId, reportFailure }: CopyingNote,
  source: AttachmentRequest,
): Promise<NoteAttachment | null> {
  const result = await api.copyNoteAttachment({ sessionId, source }).catch(() => null)
  if (result?.ok) return result.attachment
  reportFailure(result?.reason ?? 'insert-failed')
  return null
}
