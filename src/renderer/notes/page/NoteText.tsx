import {
  type ComponentProps,
  type RefObject,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { toNoteHtml } from '../../note-text/conversion'
import { NoteEditor } from '../editor/NoteEditor'
import { NoteSourceEditor } from '../editor/NoteSourceEditor'
import type { OpenEditor } from '../editor/open-editor'
import { beginWriting } from './begin-writing'
import { noteBody } from './note-facts'
import type { NoteSurface } from './note-surface'
import { goOnWriting, type TextPlace } from './text-place'
import { useSourceText } from './useSourceText'

interface NoteTextProps extends Omit<ComponentProps<typeof NoteEditor>, 'sessionId' | 'content'> {
  note: NoteEntry
  /** The editor keeps its cursor, and what can be undone, while something else is shown. */
  surface: NoteSurface
  /** Where the user was when they chose to write in another way. */
  place: RefObject<TextPlace | null>
}

/** The note as it looks, or as its Markdown. Either way its editor is there. */
export function NoteText(props: NoteTextProps) {
  const { note, surface, place, hideBubbleMenu, freezeExternalSync, onEditorReady, onUpdate, ...editing } =
    props
  const { t } = useI18n()
  const stored = noteBody(note)
  const content = useMemo(() => toNoteHtml(stored), [stored])
  const [text, setText] = useState<OpenEditor | null>(null)
  const isSource = surface === 'source'
  const source = useSourceText({ note, content, text, isShown: isSource })

  const goOn = useEffectEvent(() => {
    if (text) goOnWriting(text.editor, place.current)
    place.current = null
  })
  const isSourceShown = source !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: when the other way of writing has come
  useLayoutEffect(() => goOn(), [text, isSourceShown])

  // What is selected before the user does anything is no choice of theirs: it opens no menu.
  const [hasBegun, setBegun] = useState(false)
  const begin = () => setBegun(true)
  return (
    <>
      {source && (
        <NoteSourceEditor
          value={source.markdown}
          onChange={source.change}
          onComposing={source.setComposing}
          readPasted={source.readPasted}
        />
      )}
      <div
        className="note-page__text"
        hidden={surface !== 'editor'}
        onKeyDownCapture={begin}
        onPointerDownCapture={begin}
      >
        <NoteEditor
          {...editing}
          sessionId={note.sessionId}
          content={content}
          freezeExternalSync={freezeExternalSync || isSource}
          hideBubbleMenu={hideBubbleMenu || !hasBegun}
          onUpdate={readHtml => {
            // What was typed as Markdown will join it.
            if (!source?.isAhead()) onUpdate(readHtml)
          }}
          onEditorReady={open => {
            setText(open)
            onEditorReady?.(open)
            if (open?.editor.isEditable) beginWriting(open.editor, t('未命名'))
          }}
        />
      </div>
    </>
  )
}
