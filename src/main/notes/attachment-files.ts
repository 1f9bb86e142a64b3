// The files of attachments: a folder for each note.
import { existsSync, mkdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { isDemoModeActive } from '../base/demo-state'
import type { AttachmentLookup } from '../database/stores'

export type AttachmentAccess = { ok: true } | { ok: false; status: number; message: string }

export type NoteAttachmentFiles = ReturnType<typeof noteAttachmentFiles>

export function noteAttachmentFiles(userDataFolder: string) {
  const root = path.join(userDataFolder, 'note-attachments')

  /** Throws for an id that names no folder of its own inside the root. */
  function noteAttachmentDir(sessionId: string): string {
    const folder = path.join(root, sessionId.replace(/[/\\]/g, ''))
    if (path.dirname(folder) !== root) throw new Error('invalid attachment session id')
    return folder
  }

  return {
    getNoteAttachmentsRoot(): string {
      mkdirSync(root, { recursive: true })
      return root
    },

    /** False when there is nothing to remove or it can't be removed. */
    removeNoteAttachmentsDir(sessionId: string): boolean {
      if (isDemoModeActive()) return false
      const folder = noteAttachmentDir(sessionId)
      if (!existsSync(folder)) return false
      try {
        rmSync(folder, { recursive: true })
        return true
      } catch {
        return false
      }
    },
  }
}

/** Whether a page may see an attachment that it names as one of this note. */
export function checkAttachmentAccess(lookup: AttachmentLookup | null, sessionId: string): AttachmentAccess {
  if (!lookup) return { ok: false, status: 404, message: 'Not Found' }
  if (lookup.deletedAt) return { ok: false, status: 404, message: 'Gone' }
  if (lookup.sessionId !== sessionId) return { ok: false, status: 403, message: 'Forbidden' }
  return { ok: true }
}
