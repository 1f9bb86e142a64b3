import type { Node } from '@tiptap/pm/model'
import { useLayoutEffect, useState } from 'react'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import { markdownToNoteHtml } from '../../note-text/conversion'
import { adoptLinks } from '../editor/adopt-links'
import type { OpenEditor } from '../editor/open-editor'
import { getNoteSaveQueue, resolveSaveSessionHtml, type UnsavedNoteText } from '../saving/save-queue'
import { joinMarkdown } from './join-markdown'
import { writeSource } from './text-place'

/** The text of an emptied note: without any HTML, a dictated note would show its transcript again. */
const EMPTY_NOTE = '<p></p>'

interface SourceText {
  /** The user's Markdown. Typing changes it without a render: the text field already shows the new text. */
  markdown: string
  /** Files of the note, also those whose links the user has cut and may paste again. */
  attachments: NoteAttachment[]
  /** Markdown that the editor has not taken over yet; `null` when it has everything. */
  typed: UnsavedNoteText | null
  /** The editor's document from which the Markdown was made. */
  before: Node
}

interface SourceOptions {
  note: NoteEntry
  /** The stored text as note HTML. */
  content: string
  text: OpenEditor | null
  isShown: boolean
}

/** The Markdown of the open note while the user edits it. After that, the editor takes over the changes. */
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

  // Applies changes from elsewhere in a layout effect, so that the next key already changes the new text.
  useLayoutEffect(() => {
    if (!source || !text || isComposing) return
    // A change from elsewhere waits while the user's Markdown can't be converted.
    if (text.sync.isFromElsewhere(content) && !handOver(source, text)) return
    const { doc } = text.editor.state
    if (!text.sync.applyStored(content)) return
    const queue = getNoteSaveQueue()
    // The save queue may still hold the text from before this change, as when the user has only typed a blank
    // at the end: replace it there.
    if (queue.getSession(note.sessionId).kind !== 'clean') {
      queue.stage(note.sessionId, { kind: 'html-dirty', readHtml: text.sync.htmlReader() })
    }
    setSource(followEditor(source, note, { before: doc, after: text.editor.state.doc }))
  }, [source, text, content, note, isComposing])

  if (!source || !text) return null
  return {
    markdown: source.markdown,
    /** Whether the Markdown is newer than the text in the editor. */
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

/** Applies a change in the editor to the Markdown. If possible, the rest stays as the user wrote it. */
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

/** Writes the user's Markdown into the editor. Returns false when it can't be converted. */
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
