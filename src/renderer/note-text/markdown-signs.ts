// Markdown for parts of a note that Markdown has no syntax for: empty paragraphs and attachment cards.
import { buildAttachmentUrl, parseAttachmentUrl } from '#shared/notes/attachment-url'
import { linkTarget } from '#shared/notes/markdown-links'
import type { AttachmentCard } from './attachment-card'

/** A non-breaking space stands for an empty paragraph: Markdown ignores lines that are really empty. */
export const EMPTY_LINE = '\u00a0'

const CARD_LINE = /^\[附件:\s*((?:\\.|[^\]\\])*)\]\(\s*(?:<([^>]*)>|([^)]*))\)\s*$/

/** Writes an attachment card as a line of Markdown. `placeFile` returns the address for its link. */
export function writeCardLine(card: AttachmentCard, placeFile: (address: string) => string): string {
  const { attachmentId, sessionId, fileName } = card
  const name = fileName || 'attachment'
  const address = sessionId
    ? placeFile(buildAttachmentUrl(sessionId, { id: attachmentId ?? '', fileName, filePath: '' }))
    : `./assets/${name}`
  return `[附件: ${name.replace(/[[\]\\]/g, '\\$&')}](${linkTarget(address)})`
}

/** Reads an attachment card from a line of Markdown; `null` when the line is none. */
export function readCardLine(
  line: string,
): Pick<AttachmentCard, 'attachmentId' | 'sessionId' | 'fileName'> | null {
  const parts = line.match(CARD_LINE)
  if (!parts) return null
  const label = parts[1]!.trim().replace(/\\([[\]\\])/g, '$1')
  const address = (parts[2] ?? parts[3]!).trim()
  const own = parseAttachmentUrl(address)
  if (own) return { ...own, fileName: label || own.fileName }
  const asset = address.match(/^(?:\.\/)?assets\/([^/?#]+)$/)?.[1]
  if (!asset) return { attachmentId: null, sessionId: null, fileName: label }
  const fileName = percentDecoded(asset)
  return { attachmentId: fileName.replace(/\.[^.]*$/, '') || null, sessionId: null, fileName }
}

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
