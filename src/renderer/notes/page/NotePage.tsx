import type { Editor } from '@tiptap/core'
import { useRef, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSelected } from '../../base/useSelected'
import { CorrectionDiff } from '../../correction/CorrectionDiff'
import { useInlineCorrection } from '../../correction/useInlineCorrection'
import { useToast } from '../../widgets/toasts'
import type { KeptEditors } from '../editor/kept-editors'
import { NoteOutline } from '../editor/NoteOutline'
import type { NotesPageStore } from '../page-state'
import { type NoteEditorMode, useNoteEditorMode } from '../saving/useNoteEditorMode'
import { useNoteSave } from '../saving/useNoteSave'
import type { NotesActions } from '../useNotesActions'
import { AssistantBar } from './AssistantBar'
import { attachFiles } from './attach-files'
import { NoteFooter } from './NoteFooter'
import { NoteHeader } from './NoteHeader'
import { NoteOrigin } from './NoteOrigin'
import { NoteText } from './NoteText'
import { NoteTools } from './NoteTools'
import { isNoteLocked, noteSurface } from './note-surface'
import { TrashTools } from './TrashTools'
import { readPlace, type TextPlace } from './text-place'
import { useNoteAssistant } from './useNoteAssistant'
import { useNotePageKeys } from './useNotePageKeys'
import './NotePage.css'

interface NotePageProps {
  note: NoteEntry
  view: 'notes' | 'trash'
  store: NotesPageStore
  actions: NotesActions
  editors: KeptEditors
}

/** The page of an open note: its text, with the tools for it above and below. */
export default function NotePage(props: NotePageProps) {
  return <OpenNote key={props.note.sessionId} {...props} />
}

function OpenNote({ note, view, store, actions, editors }: NotePageProps) {
  const { t } = useI18n()
  const api = useDesktopApi()
  const toast = useToast()
  const { sessionId } = note
  const isInTrash = view === 'trash'
  const [editor, setEditor] = useState<Editor | null>(null)
  const [scrollContainer, setScrollContainer] = useState<HTMLElement | null>(null)
  const { copied, transfer } = useSelected(store, ({ copied, transfer }) => ({ copied, transfer }))

  const correction = useInlineCorrection()
  const isAiAtWork = isNoteLocked(correction)
  /** AI has failed or changed nothing, and the bar above the text says so. */
  const isMessageShown = correction.status !== 'idle' && !isAiAtWork
  const save = useNoteSave(sessionId)
  const writing = useNoteEditorMode({ note, view, isAiWorkRunning: isAiAtWork })
  const mode = writing.effectiveMode
  const place = useRef<TextPlace | null>(null)
  const changeMode = (next: NoteEditorMode) => {
    if (isMessageShown) correction.revert()
    if (editor && (next === 'source') !== (mode === 'source')) place.current = readPlace(editor)
    writing.handleNoteEditorModeChange(next)
  }
  const assistant = useNoteAssistant({ sessionId, editor, correction, save })
  const surface = noteSurface(correction, mode)
  const canWrite = writing.isWysiwygEditing && !isAiAtWork

  const leave = () => {
    correction.revert()
    actions.close()
  }
  useNotePageKeys({
    isAiAtWork,
    onEscape: () => {
      if (isMessageShown) return assistant.discard()
      if (!editor?.isFocused || editor.state.selection.empty) return leave()
      // Escape first closes the menu above the selection, by clearing the selection.
      editor.commands.setTextSelection(editor.state.selection.to)
    },
    onToggleSource: isInTrash ? undefined : () => changeMode(mode === 'source' ? 'wysiwyg' : 'source'),
  })
  const confirm = (kind: 'delete_note' | 'delete_recording') => actions.confirm({ kind, entry: note })

  return (
    <article className="note-page">
      <NoteHeader sessionId={sessionId} isInTrash={isInTrash} onLeave={leave}>
        {isInTrash ? (
          <TrashTools note={note} actions={actions} />
        ) : (
          <NoteTools
            note={note}
            editor={editor}
            mode={mode}
            isAiAtWork={isAiAtWork}
            isExporting={transfer.phase === 'exporting'}
            copied={copied}
            actions={{
              organize: assistant.organize,
              attachFiles: () => editor && void attachFiles({ api, editor, sessionId, toast, t }),
              exportRecording: () => actions.exportRecordings([sessionId]),
              exportText: format => void actions.exportText(format, note),
              exportMarkdownBundle: () => void actions.exportMarkdownBundle(note),
              copyText: () => actions.copyText(note),
              copyMarkdown: () => void actions.copyMarkdown(note),
              changeMode,
              deleteRecording: () => confirm('delete_recording'),
              deleteNote: () => confirm('delete_note'),
            }}
          />
        )}
      </NoteHeader>
      <div className="note-page__main">
        <AssistantBar correction={correction} assistant={assistant} />
        <div ref={setScrollContainer} className="hv__detail-body">
          <div className="note-page__column">
            {surface === 'difference' && (
              <CorrectionDiff oldText={correction.originalText} newText={correction.displayText} />
            )}
            {surface === 'streamed' && (
              <div className="correction-diff correction-diff--streaming">{correction.displayText}</div>
            )}
            <NoteText
              note={note}
              editors={editors}
              readDraft={save.peekPendingHtml}
              surface={surface}
              place={place}
              editable={canWrite}
              hideBubbleMenu={!canWrite}
              freezeExternalSync={isAiAtWork || isMessageShown}
              onUpdate={readHtml => {
                // The message about AI's work offers a retry, which would send the old text: close it.
                if (isMessageShown) correction.revert()
                save.handleEditorUpdate(readHtml)
              }}
              onFormatSelection={assistant.format}
              onVoiceEditSelection={assistant.rewriteByVoice}
              onEditorReady={open => setEditor(open?.editor ?? null)}
            />
            <NoteOrigin note={note} isInTrash={isInTrash} store={store} />
          </div>
        </div>
        {surface === 'editor' && <NoteOutline editor={editor} scrollContainer={scrollContainer} />}
      </div>
      <NoteFooter
        note={note}
        isInTrash={isInTrash}
        mode={mode}
        isAiAtWork={isAiAtWork}
        onChangeColor={color => actions.changeColor(note, color)}
        onChangeMode={changeMode}
      />
    </article>
  )
}
