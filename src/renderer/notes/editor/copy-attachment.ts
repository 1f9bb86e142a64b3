import type { NoteAttachment } from '#shared/notes/records'
import type { AttachmentRequest } from '#shared/notes/requests'
import type { PageApi } from '../../base/bridge/desktop-api'

export interface CopyingNote {
  api: Pick<PageApi, 'copyNoteAttachment'>
  sessionId: string
  reportFailure: (reason: string) => void
}

/** Files stand in the folder of their note, and are gone with it: another one that shows them needs copies of its own. */
export async function copyAttachment(
  { api, sessionId, reportFailure }: CopyingNote,
  source: AttachmentRequest,
): Promise<NoteAttachment | null> {
  const result = await api.copyNoteAttachment({ sessionId, source }).catch(() => null)
  if (result?.ok) return result.attachment
  reportFailure(result?.reason ?? 'insert-failed')
  return null
}
