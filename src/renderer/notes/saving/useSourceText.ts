import { useState } from 'react'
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
  /** The note HTML that it began with or was written as, newest last: none of it is news from elsewhere. */
  knownHtml: string[]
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
      let html: string | undefined
      const readHtml = () => {
        if (html === undefined) {
          html = markdownToNoteHtml(markdown, note.attachments) || EMPTY_NOTE
          source.knownHtml = [...source.knownHtml, html].slice(-REMEMBERED_TEXTS)
        }
        return html
      }
      queue.stage(note.sessionId, { kind: 'source-dirty', markdown, readHtml })
    },
  }
}

function isKnown(source: SourceText | null, html: string): boolean {
  const place = source?.knownHtml.indexOf(html) ?? -1
  // Snapshots come in order: an older text that follows is one that somebody has gone back to.
  if (place > 0) source!.knownHtml = source!.knownHtml.slice(place)
  return place >= 0
}

function readSource(note: NoteEntry): SourceText {
  const stored = note.finalText || note.rawText
  const session = getNoteSaveQueue().getSession(note.sessionId)
  if (session.kind === 'source-dirty') return { markdown: session.markdown, knownHtml: [stored] }
  const html = newestNoteText(note)
  return {
    markdown: noteHtmlToMarkdown(html, { assetMode: 'keep', attachments: note.attachments }),
    knownHtml: [stored, html],
  }
}
