import { ATTACHMENT_SCHEME, buildAttachmentUrl, parseAttachmentUrl } from '#shared/notes/attachment-url'
import { listLinkTargets, rewriteMarkdownLinkUrls } from '#shared/notes/markdown-links'
import type { NoteAttachment } from '#shared/notes/records'
import { type CopyingNote, copyAttachment } from './copy-attachment'

export interface AdoptedText {
  markdown: string
  copies: NoteAttachment[]
}

/**
 * Copies the files that Markdown from another note links to into this note, and returns the text with new
 * links. `null` when the text links to no such files.
 */
export function adoptLinks(note: CopyingNote, markdown: string): Promise<AdoptedText> | null {
  // Skips texts without an attachment's address, since searching a long text for links takes a while.
  if (!markdown.includes(ATTACHMENT_SCHEME)) return null
  const files = listLinkTargets(markdown).flatMap(address => {
    const source = parseAttachmentUrl(address)
    return source && source.sessionId !== note.sessionId ? [{ address, source }] : []
  })
  if (files.length === 0) return null

  const copying = files.map(async ({ address, source: { sessionId, attachmentId } }) => {
    const copy = await copyAttachment(note, { sessionId, attachmentId })
    return copy ? [{ address, copy }] : []
  })
  return Promise.all(copying).then(copied => {
    const links = copied.flat()
    const targets = links.map(
      ({ address, copy }) => [address, buildAttachmentUrl(note.sessionId, copy)] as const,
    )
    return {
      markdown: rewriteMarkdownLinkUrls(markdown, new Map(targets)),
      copies: links.map(({ copy }) => copy),
    }
  })
}
