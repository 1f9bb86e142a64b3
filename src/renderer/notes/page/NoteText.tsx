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
import { restorePlace, type TextPlace } from './text-place'
import { useSourceText } from './useSourceText'

interface NoteTextProps extends Omit<ComponentProps<typeof NoteEditor>, 'sessionId' | 'content'> {
  note: NoteEntry
  /** How the text is shown. The editor stays mounted in any case, with its cursor and undo history. */
  surface: NoteSurface
  /** Where the user was in the text when they switched between formatted text and Markdown. */
  place: RefObject<TextPlace | null>
}

/** Shows a note as formatted text or as Markdown. The editor is mounted in both cases. */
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
    if (text) restorePlace(text.editor, place.current)
    place.current = null
  })
  const isSourceShown = source !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the other kind of editor has appeared
  useLayoutEffect(() => goOn(), [text, isSourceShown])

  // A selection that isn't the user's own, as in a new note, must not open the menu above it.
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
            // Ignores the editor's text while the user's Markdown is newer. Both are merged and saved later.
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
