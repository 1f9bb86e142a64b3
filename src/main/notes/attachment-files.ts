// The files of attachments: a folder for each note.
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { copyFile, rm, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { imageSizeFromFile } from 'image-size/fromFile'
import { attachmentKind, storedAttachmentExtension } from '#shared/notes/attachment-rules'
import type { NoteAttachment } from '#shared/notes/records'
import type { AddAttachmentRequest } from '#shared/notes/requests'
import { isDemoModeActive } from '../base/demo-state'
import { flushContent, flushName } from '../base/flush'
import type { AttachmentLookup, StoredAttachment } from '../database/stores'

export type AttachmentAccess = { ok: true } | { ok: false; status: number; message: string }

export type NoteAttachmentFiles = ReturnType<typeof noteAttachmentFiles>

type WrittenAttachment = Pick<NoteAttachment, 'id' | 'filePath' | 'sizeBytes' | 'width' | 'height'>

export function noteAttachmentFiles(userDataFolder: string, disk = { copyFile, writeFile }) {
  const root = path.join(userDataFolder, 'note-attachments')

  /** Folder for the attachments of a note. Throws if the id would lead out of the root folder. */
  function noteAttachmentDir(sessionId: string): string {
    const folder = path.join(root, sessionId.replace(/[/\\]/g, ''))
    if (path.dirname(folder) !== root) throw new Error('invalid attachment session id')
    return folder
  }

  function ensureNoteAttachmentDir(sessionId: string): string {
    const folder = noteAttachmentDir(sessionId)
    mkdirSync(folder, { recursive: true })
    return folder
  }

  return {
    getNoteAttachmentsRoot(): string {
      mkdirSync(root, { recursive: true })
      return root
    },

    /** Writes the file of a new attachment. If that fails, no incomplete file is left. */
    async writeNoteAttachment(request: AddAttachmentRequest): Promise<WrittenAttachment> {
      const { sessionId, fileName, mimeType, sourcePath, sourceBuffer } = request
      const id = randomUUID()
      const filePath = path.join(ensureNoteAttachmentDir(sessionId), id + storedAttachmentExtension(fileName))
      try {
        if (sourcePath !== undefined) await disk.copyFile(sourcePath, filePath)
        else if (sourceBuffer) await disk.writeFile(filePath, sourceBuffer)
        else throw new Error('writeNoteAttachment requires either sourcePath or sourceBuffer')
        await flushContent(filePath)
        await flushName(filePath)
        const { size } = await stat(filePath)
        const isImage = attachmentKind(mimeType, fileName) === 'image'
        return { id, filePath, sizeBytes: size, ...(isImage ? await shownSize(filePath) : NO_SIZE) }
      } catch (error) {
        await removeFileQuietly(filePath)
        throw error
      }
    },

    /** Deletes the file of an attachment. Returns false if that fails. */
    removeNoteAttachmentFile(sessionId: string, filePath: string): boolean {
      try {
        // Uses only the file name of the stored path, so that nothing outside the note's folder is deleted.
        rmSync(path.join(noteAttachmentDir(sessionId), path.basename(filePath)), { force: true })
        return true
      } catch {
        return false
      }
    },

    /** Moves a file to the folder of another note, which works even on a full disk. Returns the new path. */
    moveNoteAttachmentFile({ sessionId, filePath }: StoredAttachment, otherNoteId: string): string {
      const name = path.basename(filePath)
      const file = path.join(noteAttachmentDir(sessionId), name)
      const target = path.join(ensureNoteAttachmentDir(otherNoteId), name)
      // Skip a missing file: it may have been moved already, before a crash.
      if (existsSync(file)) renameSync(file, target)
      return target
    },

    /**
     * Deletes the attachment folder of a note. Returns false in demo mode, and if there is none or it can't
     * be deleted.
     */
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

/** Whether a page may load an attachment: it has to belong to the note that the page names. */
export function checkAttachmentAccess(lookup: AttachmentLookup | null, sessionId: string): AttachmentAccess {
  if (!lookup) return { ok: false, status: 404, message: 'Not Found' }
  if (lookup.sessionId !== sessionId) return { ok: false, status: 403, message: 'Forbidden' }
  return { ok: true }
}

/** Deletes a file. Resolves to false if that fails; a missing file counts as deleted. */
export function removeFileQuietly(file: string): Promise<boolean> {
  return rm(file, { force: true }).then(
    () => true,
    () => false,
  )
}

const NO_SIZE = { width: null, height: null }

/** Size of a picture as it is shown. Cameras held upright store it sideways, with an orientation above 4. */
async function shownSize(file: string): Promise<Pick<NoteAttachment, 'width' | 'height'>> {
  const size = await imageSizeFromFile(file).catch(() => null)
  if (!size?.width || !size.height) return NO_SIZE
  const { width, height, orientation = 1 } = size
  return orientation > 4 ? { width: height, height: width } : { width, height }
}
