// URL schemes through which pages play the user's recordings and show attachments. Each scheme serves one
// folder.
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { SchemeRequest, UrlSchemes } from '#desktop/contract'
import { isDemoModeActive } from '../base/demo-state'
import type { Feature } from '../base/feature'
import type { AttachmentsStore } from '../database/stores'
import { checkAttachmentAccess, type NoteAttachmentFiles } from '../notes/attachment-files'
import type { RecordingsModule } from '../recordings/module'

interface ServedFiles {
  schemes: Pick<UrlSchemes, 'fileResponse'>
  recordings: Pick<RecordingsModule, 'getRecordingsDir' | 'getNoteRecordingsDir'>
  attachmentFiles: Pick<NoteAttachmentFiles, 'getNoteAttachmentsRoot'>
  attachments: Pick<AttachmentsStore, 'findById'>
}

export function urlSchemes(served: ServedFiles): Feature {
  return {
    name: 'url schemes',
    schemes: {
      'nuv-recording': request => serveRecording(served, request),
      'nuv-note-recording': request => serveNoteRecording(served, request),
      'nuv-note-attachment': request => serveNoteAttachment(served, request),
    },
  }
}

export function serveRecording(served: ServedFiles, request: SchemeRequest) {
  return serveSound(served, request, served.recordings.getRecordingsDir)
}

export function serveNoteRecording(served: ServedFiles, request: SchemeRequest) {
  return serveSound(served, request, served.recordings.getNoteRecordingsDir)
}

async function serveSound({ schemes }: ServedFiles, request: SchemeRequest, getFolder: () => string) {
  if (isDemoModeActive()) return new Response(null, { status: 404 })
  const name = requestedPath(request).replace(/[/\\]/g, '')
  if (!name) return notFound()
  const folder = getFolder()
  const file = path.join(folder, name)
  if (path.dirname(file) !== folder) return forbidden()
  return schemes.fileResponse(request, existsSync(file) ? file : otherFormat(file))
}

/**
 * Returns the path of the same recording in the other format. Pages always ask for ".ogg", even if the file
 * is a ".wav".
 */
function otherFormat(file: string): string {
  const { dir, name, ext } = path.parse(file)
  const other = { '.ogg': '.wav', '.wav': '.ogg' }[ext]
  return other ? path.join(dir, name + other) : file
}

export async function serveNoteAttachment(
  { schemes, attachmentFiles, attachments }: ServedFiles,
  request: SchemeRequest,
) {
  const requested = requestedPath(request)
  if (!requested) return notFound()
  const parts = requested.split('/').filter(part => part && !part.includes('..'))
  const [noteId, fileName] = parts
  if (!noteId || !fileName || parts.length !== 2) return forbidden()
  const root = attachmentFiles.getNoteAttachmentsRoot()
  const file = path.join(root, noteId, fileName)
  if (!file.startsWith(root + path.sep)) return forbidden()
  if (!existsSync(file)) return notFound()
  try {
    const access = checkAttachmentAccess(attachments.findById(path.parse(fileName).name), noteId)
    if (!access.ok) return new Response(access.message, { status: access.status })
  } catch {
    return notFound()
  }
  const response = await schemes.fileResponse(request, file)
  for (const [name, value] of Object.entries(HARMLESS)) response.headers.set(name, value)
  return response
}

/**
 * Headers for attachments, which may come from anywhere. The browser must not guess a file's type from its
 * content, nor run scripts of a file that it opens as a page.
 */
const HARMLESS = {
  'X-Content-Type-Options': 'nosniff',
  'Content-Security-Policy': "default-src 'none'; sandbox",
}

function requestedPath({ url }: SchemeRequest): string {
  return decodeURIComponent(url.slice(url.indexOf('://') + '://'.length))
}

const notFound = () => new Response('Not Found', { status: 404 })
const forbidden = () => new Response('Forbidden', { status: 403 })
