import { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '../../base/i18n'
import { ContentSync } from './content-sync'
import { noteEditorExtensions } from './extensions'
import './NoteEditor.css'

interface NoteEditorProps {
  sessionId: string
  /** Note HTML. What this editor wrote itself may come back here at any time. */
  content: string
  editable?: boolean
  /** Told of each change, with a reader of the whole text as it was then. */
  onUpdate: (readHtml: () => string) => void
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
  content,
  editable = true,
  onUpdate,
  freezeExternalSync = false,
  onEditorReady,
}: NoteEditorProps) {
  const { t } = useI18n()
  const shell = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<{ editor: Editor; sync: ContentSync } | null>(null)
  const placeholder = useEffectEvent(() => t('开始编辑笔记…'))
  const tellUpdate = useEffectEvent((sync: ContentSync) => onUpdate(sync.htmlReader()))
  const tellReady = useEffectEvent((editor: Editor | null) => onEditorReady?.(editor))
  const takeIn = useEffectEvent((sync: ContentSync) => {
    if (!freezeExternalSync) sync.takeIn(content)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: what changes later is brought in below
  useLayoutEffect(() => {
    const editor = new Editor({
      element: shell.current,
      extensions: noteEditorExtensions({ placeholder }),
      content,
      editable,
      // It would search each change for what was deleted, for nobody.
      enableCoreExtensions: { delete: false },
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

  useEffect(() => open?.editor.setEditable(editable, false), [open, editable])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the moments to look at the text again
  useEffect(() => {
    if (open) takeIn(open.sync)
  }, [open, content, freezeExternalSync])

  return <div ref={shell} className="note-editor" />
}
