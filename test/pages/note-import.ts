import { attachmentKind, lastPathSegment } from '#shared/notes/attachment-rules'
import type { NoteAttachment } from '#shared/notes/records'
import type { AddAttachmentRequest } from '#shared/notes/requests'
import type { PageApi } from '../../src/renderer/base/bridge/desktop-api'
import { importMarkdownNote } from '../../src/renderer/notes/import-note'

type Picked = Parameters<typeof importMarkdownNote>[2]

/**
 * Imports a Markdown file as the note "new", and returns what was sent to the main process. Attachments get
 * the ids 1, 2 and so on.
 */
export async function importFrom(picked: Picked, isDiskFull = false) {
  const added: string[] = []
  const deleted: string[] = []
  let stored: string | null = null
  const api = {
    async addNoteAttachment({ fileName, sourcePath = fileName, mimeType = '' }: AddAttachmentRequest) {
      added.push(sourcePath)
      const attachment: NoteAttachment = {
        id: String(added.length),
        kind: attachmentKind(mimeType, fileName),
        fileName,
        filePath: `/stored/${added.length}${lastPathSegment(sourcePath).replace(/.*\./, '.')}`,
        mimeType,
        sizeBytes: 7,
        width: null,
        height: null,
        createdAt: '',
      }
      return { ok: true, attachment }
    },
    async updateNoteText({ finalText }: { finalText: string }) {
      if (isDiskFull) throw new Error('database or disk is full')
      stored = finalText
    },
    permanentDeleteNote: async (sessionId: string) => void deleted.push(sessionId),
  } as unknown as PageApi
  const answer = await importMarkdownNote(api, async () => 'new', picked)
  return { answer, added, stored, deleted }
}
