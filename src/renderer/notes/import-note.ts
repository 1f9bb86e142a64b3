// Imports a Markdown file as a note, with the pictures and files that it links to.
import { lastPathSegment, mimeTypeOfFileName } from '#shared/notes/attachment-rules'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import { resolveImportAssetPath } from '#shared/notes/import-assets'
import { listRelativeLinkTargets, rewriteMarkdownLinkUrls } from '#shared/notes/markdown-links'
import type { MarkdownImportPick, NoteAttachment } from '#shared/notes/records'
import type { PageApi } from '../base/bridge/desktop-api'
import { isEmptyNote } from '../note-text/plain-text'
import type { UploadApi } from './editor/upload-file'
import { hasEmbeddedPictures, storeEmbeddedPictures } from './embedded-pictures'
import { withoutFrontMatter } from './front-matter'

type PickedMarkdown = Extract<MarkdownImportPick, { markdown: string }>
type ImportApi = UploadApi & Pick<PageApi, 'updateNoteText' | 'permanentDeleteNote'>

export type ImportAnswer =
  | { ok: true; sessionId: string; assetFailCount: number }
  | { ok: false; reason: 'parse-failed' | 'create-failed' | 'store-failed' }

/** `createNote` returns the id of a new note, or `null`. It is called only if the text can become one. */
export async function importMarkdownNote(
  api: ImportApi,
  createNote: () => Promise<string | null>,
  pick: PickedMarkdown,
): Promise<ImportAnswer> {
  const { markdownToNoteHtml } = await import('../note-text/conversion')
  const convert = (text: string, attachments: NoteAttachment[] = []) =>
    markdownToNoteHtml(text, attachments, 'document')

  const markdown = withoutFrontMatter(pick.markdown)
  let finalText: string
  try {
    finalText = convert(markdown)
  } catch {
    return { ok: false, reason: 'parse-failed' }
  }
  // A document without text is fine if it has pictures, which are added to the note later.
  const hasPictures = pick.assetPaths.length > 0 || hasEmbeddedPictures(markdown)
  const isLost = markdown.trim() !== '' && isEmptyNote(finalText) && !hasPictures
  if (isLost) return { ok: false, reason: 'parse-failed' }
  const sessionId = await createNote()
  if (!sessionId) return { ok: false, reason: 'create-failed' }

  const { text, failCount } = await storeEmbeddedPictures(api, sessionId, markdown)
  const { addresses, attachments, assetFailCount } = await importNoteAssets(api, sessionId, text, pick)
  try {
    // Converting a long text takes seconds: do it again only if the text or its links have changed.
    if (addresses.size > 0 || text !== markdown)
      finalText = convert(rewriteMarkdownLinkUrls(text, addresses), attachments)
    await api.updateNoteText({ sessionId, finalText })
  } catch (error) {
    console.error('[nuv-renderer] an imported text could not be stored', error)
    // Deletes the new note with its files, which may have filled the disk.
    await api.permanentDeleteNote(sessionId)
    return { ok: false, reason: 'store-failed' }
  }
  return { ok: true, sessionId, assetFailCount: assetFailCount + failCount }
}

/** Adds each linked file to the note once. Files that can't be added are counted, and keep their links. */
async function importNoteAssets(
  api: ImportApi,
  sessionId: string,
  markdown: string,
  { baseDir, assetPaths }: Pick<PickedMarkdown, 'baseDir' | 'assetPaths'>,
) {
  const added = new Map<string, NoteAttachment>()
  const addresses = new Map<string, string>()
  let assetFailCount = 0
  for (const target of listRelativeLinkTargets(markdown)) {
    const path = resolveImportAssetPath(target, baseDir, assetPaths)
    const attachment = path && (added.get(path) ?? (await addFile(api, sessionId, path)))
    if (attachment) {
      added.set(path, attachment)
      addresses.set(target, buildAttachmentUrl(sessionId, attachment))
    } else {
      assetFailCount += 1
    }
  }
  return { addresses, attachments: [...added.values()], assetFailCount }
}

async function addFile(api: ImportApi, sessionId: string, path: string): Promise<NoteAttachment | null> {
  const fileName = lastPathSegment(path) || 'attachment'
  const mimeType = mimeTypeOfFileName(fileName)
  const answer = await api
    .addNoteAttachment({ sessionId, sourcePath: path, fileName, mimeType })
    .catch(() => null)
  return answer?.ok ? answer.attachment : null
}
