import type { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { ContextMenu } from '../../widgets/ContextMenu'
import { useToast } from '../../widgets/toasts'
import type { ContentSync } from './content-sync'
import { attachmentFailureText } from './insert-attachment'
import type { KeptEditors } from './kept-editors'
import { NoteBubbleMenu, type SelectionHandlers } from './NoteBubbleMenu'
import { type OpenEditor, openEditor } from './open-editor'
import { useAttachmentMenu } from './useAttachmentMenu'
import './NoteEditor.css'

interface NoteEditorProps extends SelectionHandlers {
  /** Id of the open note. Pasted and dropped files are added to it. */
  sessionId: string
  /** The stored text as note HTML. Older texts that this editor has written may come back here. */
  content: string
  /** Returns the user's text that isn't saved yet; `null` when there is none. */
  readDraft: () => string | null
  editable?: boolean
  /** Called after each change. `readHtml` returns the whole text as it was then. */
  onUpdate: (readHtml: () => string) => void
  hideBubbleMenu?: boolean
  /** While this is true, changes from elsewhere don't enter the text. */
  freezeExternalSync?: boolean
  /** Called with the editor when it is ready, and with `null` when it is removed. */
  onEditorReady?: (open: OpenEditor | null) => void
  /** Editors of closed notes with their undo history. This note's is taken from there and put back. */
  editors: KeptEditors
}

/** The text of an open note. Each note has an editor of its own, and so its own undo history. */
export function NoteEditor(props: NoteEditorProps) {
  return <OpenNoteEditor key={props.sessionId} {...props} />
}

function OpenNoteEditor({
  sessionId,
  content,
  readDraft,
  editable = true,
  onUpdate,
  hideBubbleMenu = false,
  freezeExternalSync = false,
  onEditorReady,
  editors,
  ...selectionHandlers
}: NoteEditorProps) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const shell = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<OpenEditor | null>(null)
  const attachmentMenu = useAttachmentMenu(open?.editor ?? null)

  const attachments = useSnapshot(
    ({ notes }) => notes.find(note => note.sessionId === sessionId)?.attachments,
  )

  const translate = useEffectEvent(t)
  const reportFailure = useEffectEvent((reason: string) => {
    toast.show(t(attachmentFailureText(reason)), { iconVariant: 'warn' })
  })
  const sizeOfPicture = useEffectEvent((id: string) => attachments?.find(attachment => attachment.id === id))
  const tellUpdate = useEffectEvent((sync: ContentSync) => onUpdate(sync.htmlReader()))
  const tellReady = useEffectEvent((open: OpenEditor | null) => onEditorReady?.(open))
  const applyStored = useEffectEvent((sync: ContentSync) => {
    if (!freezeExternalSync) sync.applyStored(content)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the effects below apply later changes
  useLayoutEffect(() => {
    const page = { api, t: translate, showToast: toast.show, reportFailure, sizeOfPicture }
    const draft = readDraft()
    const kept = editors.take(sessionId)
    if (draft === null) kept?.sync.forgetOlderTexts()
    const open = kept ?? openEditor({ sessionId, content, draft }, page)
    const { editor, sync } = open
    Object.assign(open.page, page)
    editor.setEditable(editable, false)
    editor.mount(text.current!)
    const update = () => tellUpdate(sync)
    const look = () => applyStored(sync)
    editor.on('update', update)
    editor.on('blur', look)
    editor.view.dom.addEventListener('compositionend', () => setTimeout(look))
    setOpen(open)
    tellReady(open)
    return () => {
      tellReady(null)
      editor.off('update', update)
      editor.off('blur', look)
      editor.unmount()
      editors.keep(sessionId, open)
    }
  }, [])

  useLayoutEffect(() => {
    // `setEditable` renders the text again, which disturbs typing: call it only when it changes something.
    if (open && open.editor.isEditable !== editable) open.editor.setEditable(editable, false)
  }, [open, editable])
  // biome-ignore lint/correctness/useExhaustiveDependencies: retries a change that was refused before
  useEffect(() => {
    if (open) applyStored(open.sync)
  }, [open, content, freezeExternalSync])
  useEffect(() => {
    if (open && hideBubbleMenu) showSelectionHigher(open.editor)
  }, [open, hideBubbleMenu])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu is for pictures and files in the text
    <div ref={shell} className="note-editor" onContextMenu={attachmentMenu.open}>
      <div ref={text} />
      {open && (
        <NoteBubbleMenu editor={open.editor} shell={shell} isHidden={hideBubbleMenu} {...selectionHandlers} />
      )}
      <ContextMenu state={attachmentMenu.state} onClose={attachmentMenu.close} />
    </div>
  )
}

const LOWEST_SHARE = 0.4
const ROOM_ABOVE = 80

/** Scrolls the selection up when it is low on the page, to make room for what will be shown below it. */
function showSelectionHigher({ view, state }: Editor): void {
  const { from, empty } = state.selection
  const body = view.dom.closest('.hv__detail-body')
  if (empty || !body) return
  const { top, height } = body.getBoundingClientRect()
  const distance = view.coordsAtPos(from).top - top
  if (distance > height * LOWEST_SHARE) body.scrollBy({ top: distance - ROOM_ABOVE, behavior: 'smooth' })
}
