import { randomUUID } from 'node:crypto'
import type { DealerSelectionPayload } from '#shared/dealer/protocol'
import { escapeHtml } from '#shared/escape-html'
import type { NoteEntry } from '#shared/notes/records'
import { mt } from '../base/language'

/** Turns text selected in a site into a note: a quotation with its source. `null` for an empty selection. */
export function noteOfSelection({
  selectionText,
  sourceTitle,
  sourceUrl,
}: DealerSelectionPayload): NoteEntry | null {
  const rawText = selectionText.trim()
  if (!rawText) return null
  const title = sourceTitle.trim() || mt('来自网页的摘录')
  const paragraphs = rawText
    .split(/\n{2,}/)
    .map(paragraph => `<p>${escapeHtml(paragraph).replaceAll('\n', '<br/>')}</p>`)
  const address = escapeHtml(sourceUrl)
  const source = address && `<p><a href="${address}">${address}</a></p>`
  return {
    sessionId: randomUUID(),
    createdAt: new Date().toISOString(),
    rawText,
    finalText: `<h1>${escapeHtml(title)}</h1><blockquote>${paragraphs.join('')}</blockquote>${source}`,
    hasAudio: false,
    colorTag: 'blue',
    attachments: [],
  }
}
