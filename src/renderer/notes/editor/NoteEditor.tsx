import { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { ContextMenu } from '../../widgets/ContextMenu'
import { useToast } from '../../widgets/toasts'
import { ContentSync } from './content-sync'
import { noteEditorExtensions } from './extensions'
import { filePaste } from './file-paste'
import { inlineDiff } from './inline-diff'
import { attachmentFailureText } from './insert-attachment'
import { NoteBubbleMenu, type SelectionHandlers } from './NoteBubbleMenu'
import { showSelectionHigher } from './show-selection-higher'
import { sizedPictures } from './sized-pictures'
import { useAttachmentMenu } from './useAttachmentMenu'
import './NoteEditor.css'

interface NoteEditorProps extends SelectionHandlers {
  /** The note whose files are pasted and dropped here. */
  sessionId: string
  /** Note HTML. What this editor wrote itself may come back here at any time. */
  content: string
  editable?: boolean
  /** Told of each change, with a reader of the whole text as it was then. */
  onUpdate: (readHtml: () => string) => void
  hideBubbleMenu?: boolean
  /** While it is true, texts that were changed elsewhere stay out. */
  freezeExternalSync?: boolean
  /** Gets null when the editor goes away. */
  onEditorReady?: (editor: Editor | null) => void
}

/** The text of an open note. Each note has an editor, and with it a history, of its own. */
export function NoteEditor(props: NoteEditorProps) {
  return <OpenNoteEditor key={props.sessionId} {...props} />
}

function OpenNoteEditor({
  sessionId,
  content,
  editable = true,
  onUpdate,
  hideBubbleMenu = false,
  freezeExternalSync = false,
  onEditorReady,
  ...selectionHandlers
}: NoteEditorProps) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const shell = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<{ editor: Editor; sync: ContentSync } | null>(null)
  const attachmentMenu = useAttachmentMenu(open?.editor ?? null)

  const attachments = useSnapshot(
    ({ notes }) => notes.find(note => note.sessionId === sessionId)?.attachments,
  )

  const translate = useEffectEvent(t)
  const placeholder = useEffectEvent(() => t('开始编辑笔记…'))
  const reportFailure = useEffectEvent((reason: string) => {
    toast.show(t(attachmentFailureText(reason)), { iconVariant: 'warn' })
  })
  const sizeOfPicture = useEffectEvent((id: string) => attachments?.find(attachment => attachment.id === id))
  const tellUpdate = useEffectEvent((sync: ContentSync) => onUpdate(sync.htmlReader()))
  const tellReady = useEffectEvent((editor: Editor | null) => onEditorReady?.(editor))
  const takeIn = useEffectEvent((sync: ContentSync) => {
    if (!freezeExternalSync) sync.takeIn(content)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: what changes later is brought in below
  useLayoutEffect(() => {
    const editor = new Editor({
      element: text.current,
      extensions: [
        ...noteEditorExtensions({ placeholder, cardPage: { api, t: translate, showToast: toast.show } }),
        inlineDiff,
        sizedPictures(sizeOfPicture),
        filePaste(() => ({ api, sessionId, reportFailure })),
      ],
      content,
      editable,
      editorProps: { attributes: () => ({ 'aria-label': translate('笔记内容'), 'aria-multiline': 'true' }) },
      // It would search each change for what was deleted, for nobody.
      enableCoreExtensions: { delete: false },
      // What is bold in a pasted text, `markdownPaste` finds out; the packages would take it out of any name.
      enablePasteRules: ['link'],
    })
    const sync = new ContentSync(editor, content)
    editor.on('update', () => tellUpdate(sync))
    editor.on('blur', () => takeIn(sync))
    editor.view.dom.addEventListener('compositionend', () => setTimeout(() => takeIn(sync)))
    setOpen({ editor, sync })
    tellReady(editor)
    return () => {
      tellReady(null)
      editor.destroy()
    }
  }, [])

  useLayoutEffect(() => {
    // Each call draws the text anew, also while somebody begins to type.
    if (open && open.editor.isEditable !== editable) open.editor.setEditable(editable, false)
  }, [open, editable])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the moments to look at the text again
  useEffect(() => {
    if (open) takeIn(open.sync)
  }, [open, content, freezeExternalSync])
  useEffect(() => {
    if (open && hideBubbleMenu) showSelectionHigher(open.editor)
  }, [open, hideBubbleMenu])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu belongs to what stands inside
    <div ref={shell} className="note-editor" onContextMenu={attachmentMenu.open}>
      <div ref={text} />
      {open && (
        <NoteBubbleMenu editor={open.editor} shell={shell} isHidden={hideBubbleMenu} {...selectionHandlers} />
      )}
      <ContextMenu state={attachmentMenu.state} onClose={attachmentMenu.close} />
    </div>
  )
}
