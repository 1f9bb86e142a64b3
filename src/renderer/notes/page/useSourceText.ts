import type { Node } from '@tiptap/pm/model'
import { useLayoutEffect, useState } from 'react'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import { markdownToNoteHtml } from '../../note-text/conversion'
import { adoptLinks } from '../editor/adopt-links'
import type { OpenEditor } from '../editor/open-editor'
import { getNoteSaveQueue, resolveSaveSessionHtml, type UnsavedNoteText } from '../saving/save-queue'
import { joinMarkdown } from './join-markdown'
import { writeSource } from './text-place'

/** A dictated note that has no text at all shows again what was recognised. */
const EMPTY_NOTE = '<p></p>'

interface SourceText {
  /** What is typed changes it in place: it stands in its field already, and drawing a long text anew takes a while. */
  markdown: string
  /** Also the files whose links are cut now, and put elsewhere later. */
  attachments: NoteAttachment[]
  /** What was typed and the editor doesn't have yet. */
  typed: UnsavedNoteText | null
  /** What the editor had when this was read. */
  before: Node
}

interface SourceOptions {
  note: NoteEntry
  /** Its note HTML, as it is stored. */
  content: string
  text: OpenEditor | null
  isShown: boolean
}

/** The Markdown of the open note, for as long as it is written that way. Its editor gets what was typed in the end. */
export function useSourceText({ note, content, text, isShown }: SourceOptions) {
  const [source, setSource] = useState<SourceText | null>(null)
  const [isComposing, setComposing] = useState(false)
  if (source && !isShown) {
    setSource(null)
    setComposing(false)
  }
  if (!source && isShown && text) setSource(readSource(note, text))

  useLayoutEffect(() => {
    if (!source || !text) return
    return () => void handOver(source, text)
  }, [source, text])

  // Before the next key, which would still write in the old text.
  useLayoutEffect(() => {
    if (!source || !text || isComposing) return
    // What comes from elsewhere waits for Markdown that can't become a note yet.
    if (text.sync.isNews(content) && !handOver(source, text)) return
    const { doc } = text.editor.state
    if (!text.sync.takeIn(content)) return
    const queue = getNoteSaveQueue()
    // A blank that was typed last changes nothing in the editor, but waits there with the old text.
    if (queue.getSession(note.sessionId).kind !== 'clean') {
      queue.stage(note.sessionId, { kind: 'html-dirty', readHtml: text.sync.htmlReader() })
    }
    setSource(followEditor(source, note, { before: doc, after: text.editor.state.doc }))
  }, [source, text, content, note, isComposing])

  if (!source || !text) return null
  return {
    markdown: source.markdown,
    /** Then the editor's text isn't the newest. */
    isAhead: () => source.typed !== null,
    change(markdown: string): void {
      source.markdown = markdown
      let html: string | undefined
      const readHtml = () => {
        if (html === undefined) {
          html = markdownToNoteHtml(markdown, source.attachments) || EMPTY_NOTE
          text.sync.remember(html)
        }
        return html
      }
      source.typed = { kind: 'source-dirty', markdown, readHtml }
      getNoteSaveQueue().stage(note.sessionId, source.typed)
    },
    setComposing,
    readPasted(pasted: string): Promise<string> | null {
      const { api, reportFailure } = text.page
      const adopting = adoptLinks({ api, reportFailure, sessionId: note.sessionId }, pasted)
      if (!adopting) return null
      return adopting.then(({ markdown, copies }) => {
        source.attachments = [...source.attachments, ...copies]
        return markdown
      })
    },
  }
}

function readSource({ sessionId, attachments }: NoteEntry, { editor }: OpenEditor): SourceText {
  const session = getNoteSaveQueue().getSession(sessionId)
  const before = editor.state.doc
  if (session.kind === 'source-dirty')
    return { markdown: session.markdown, attachments, typed: session, before }
  return { markdown: writeSource(before), attachments, typed: null, before }
}

/** The Markdown as it was written, with what has come into the editor from elsewhere. */
function followEditor(
  source: SourceText,
  note: NoteEntry,
  { before, after }: { before: Node; after: Node },
): SourceText {
  const attachments = new Map([...source.attachments, ...note.attachments].map(file => [file.id, file]))
  return {
    markdown: joinMarkdown(source.markdown, writeSource(before), writeSource(after)),
    attachments: [...attachments.values()],
    typed: null,
    before: after,
  }
}

/** False for Markdown that can't become a note. */
function handOver(source: SourceText, { sync, editor }: OpenEditor): boolean {
  if (!source.typed) return true
  const text = resolveSaveSessionHtml(source.typed)
  if (text.ok) {
    source.typed = null
    sync.write(text.html, source.before)
    source.before = editor.state.doc
  }
  return text.ok
}
