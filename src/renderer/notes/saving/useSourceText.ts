import { useState } from 'react'
import { BoundedMap } from '#shared/bounded-map'
import type { NoteEntry } from '#shared/notes/records'
import { markdownToNoteHtml, noteHtmlToMarkdown } from '../../note-text/conversion'
import { newestNoteText } from './newest-text'
import { getNoteSaveQueue } from './save-queue'

/** Snapshots that are under way when a text is written may still bring one of these. */
const REMEMBERED_TEXTS = 10
/** A dictated note that has no text at all shows again what was recognised. */
const EMPTY_NOTE = '<p></p>'

interface SourceText {
  /** What is typed changes it in place: it stands in its field already, and drawing a long text anew takes a while. */
  markdown: string
  /** The note HTML that it began with or was written as: none of it is news from elsewhere. */
  knownHtml: BoundedMap<string, true>
}

/** The Markdown of the open note, for as long as it is written that way. */
export function useSourceText(note: NoteEntry, isShown: boolean) {
  const [source, setSource] = useState<SourceText | null>(null)
  const queue = getNoteSaveQueue()
  const isNews = () =>
    !isKnown(source, note.finalText || note.rawText) && queue.getStatus(note.sessionId) === 'saved'
  if (!isShown && source) setSource(null)
  if (isShown && (!source || isNews())) setSource(readSource(note))

  return {
    sourceDraft: source?.markdown ?? '',

    handleSourceChange(markdown: string): void {
      if (!source) return
      source.markdown = markdown
      const { knownHtml } = source
      let html: string | undefined
      const readHtml = () => {
        html ??= markdownToNoteHtml(markdown, note.attachments) || EMPTY_NOTE
        knownHtml.set(html, true)
        return html
      }
      queue.stage(note.sessionId, { kind: 'source-dirty', markdown, readHtml })
    },
  }
}

function isKnown(source: SourceText | null, html: string): boolean {
  if (!source?.knownHtml.has(html)) return false
  // Snapshots come in order: an older text that follows is one that somebody has gone back to.
  for (const older of source.knownHtml.keys()) {
    if (older === html) break
    source.knownHtml.delete(older)
  }
  return true
}

function readSource(note: NoteEntry): SourceText {
  const knownHtml = new BoundedMap<string, true>(REMEMBERED_TEXTS)
  knownHtml.set(note.finalText || note.rawText, true)
  const session = getNoteSaveQueue().getSession(note.sessionId)
  if (session.kind === 'source-dirty') return { markdown: session.markdown, knownHtml }
  const html = newestNoteText(note)
  knownHtml.set(html, true)
  return {
    markdown: noteHtmlToMarkdown(html, { assetMode: 'keep', attachments: note.attachments }),
    knownHtml,
  }
}
