import type { Editor } from '@tiptap/core'
import {
  Check,
  CircleQuestionMark,
  Copy,
  Ellipsis,
  Paperclip,
  Redo2,
  Share,
  Sparkles,
  Undo2,
} from 'lucide-react'
import type { ExportFormat } from '#shared/notes/export-formats'
import type { NoteEntry } from '#shared/notes/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { IS_MAC } from '../../widgets/platform'
import { textExportItems } from '../../widgets/text-export-items'
import type { CopiedNote } from '../page-state'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'
import { editorModeItems } from './editor-modes'
import { useMarkdownSyntaxHelp } from './markdown-syntax-help'
import { NoteToolbarMenu } from './NoteToolbarMenu'
import { formatNoteDateTime, noteBody, noteCharCount } from './note-facts'
import { useUndoRedo } from './undo-redo'
import './NoteTools.css'

export interface NoteToolsActions {
  organize: () => void
  attachFiles: () => void
  exportRecording: () => void
  exportText: (format: ExportFormat) => void
  exportMarkdownBundle: () => void
  copyText: () => void
  copyMarkdown: () => void
  changeMode: (mode: NoteEditorMode) => void
  deleteRecording: () => void
  deleteNote: () => void
}

const SEPARATOR = { kind: 'separator' } as const

interface NoteToolsProps {
  note: NoteEntry
  /** The editor of the open note; `null` until it is ready. */
  editor: Editor | null
  mode: NoteEditorMode
  isAiAtWork: boolean
  isExporting: boolean
  copied: CopiedNote
  actions: NoteToolsActions
}

/** Toolbar for the open note. */
export function NoteTools(props: NoteToolsProps) {
  const { note, editor, mode, isAiAtWork, isExporting, copied, actions } = props
  const { t } = useI18n()
  const showSyntaxHelp = useMarkdownSyntaxHelp()
  const isWriting = mode === 'wysiwyg'
  const copiedAs = copied.kind !== 'none' && copied.sessionId === note.sessionId && copied.kind
  return (
    <div className="note-tools" role="toolbar" aria-label={t('笔记')}>
      <Button
        className="note-tools__organize"
        size="sm"
        variant="ghost"
        aria-label={t('AI 整理笔记')}
        disabled={isAiAtWork || !isWriting}
        onClick={actions.organize}
      >
        <Sparkles aria-hidden />
        <span>{t('AI 整理笔记')}</span>
      </Button>
      <IconButton
        label={t('附件')}
        disabled={isAiAtWork || !isWriting || !editor}
        onClick={actions.attachFiles}
      >
        <Paperclip />
      </IconButton>
      {isWriting && <UndoRedo editor={editor} disabled={isAiAtWork} />}
      <span className="note-tools__rule" aria-hidden />
      <NoteToolbarMenu
        trigger={
          <IconButton label={t('导出')}>
            <Share />
          </IconButton>
        }
        items={[
          note.hasAudio && {
            label: t('录音文件'),
            disabled: isExporting,
            onClick: actions.exportRecording,
          },
          ...textExportItems(actions.exportText),
          note.attachments.length > 0 && {
            label: t('Markdown（含附件）'),
            disabled: isExporting,
            onClick: actions.exportMarkdownBundle,
          },
        ]}
      />
      <IconButton label={copiedAs === 'text' ? t('已复制') : t('复制')} onClick={actions.copyText}>
        {copiedAs === 'text' ? <Check /> : <Copy />}
      </IconButton>
      <IconButton label={t('语法提示')} onClick={showSyntaxHelp}>
        <CircleQuestionMark />
      </IconButton>
      <MoreMenu {...props} isMarkdownCopied={copiedAs === 'markdown'} />
    </div>
  )
}

function UndoRedo({ editor, disabled }: { editor: Editor | null; disabled: boolean }) {
  const { t } = useI18n()
  const { canUndo, canRedo } = useUndoRedo(editor)
  return (
    <>
      <IconButton
        label={t('撤销')}
        shortcut={IS_MAC ? ['⌘', 'Z'] : ['Ctrl', 'Z']}
        aria-keyshortcuts={IS_MAC ? 'Meta+Z' : 'Control+Z'}
        disabled={disabled || !canUndo}
        onClick={() => editor?.chain().focus().undo().run()}
      >
        <Undo2 />
      </IconButton>
      <IconButton
        label={t('重做')}
        shortcut={IS_MAC ? ['⇧', '⌘', 'Z'] : ['Ctrl', 'Y']}
        aria-keyshortcuts={IS_MAC ? 'Shift+Meta+Z' : 'Control+Y'}
        disabled={disabled || !canRedo}
        onClick={() => editor?.chain().focus().redo().run()}
      >
        <Redo2 />
      </IconButton>
    </>
  )
}

function MoreMenu({
  note,
  mode,
  isAiAtWork,
  isMarkdownCopied,
  actions,
}: NoteToolsProps & { isMarkdownCopied: boolean }) {
  const { t } = useI18n()
  return (
    <NoteToolbarMenu
      trigger={
        <IconButton label={t('更多')}>
          <Ellipsis />
        </IconButton>
      }
      items={[
        ...editorModeItems({ mode, isAiAtWork, onChoose: actions.changeMode, t }),
        SEPARATOR,
        {
          label: isMarkdownCopied ? t('已复制') : t('复制为 Markdown'),
          staysOpen: true,
          onClick: actions.copyMarkdown,
        },
        note.hasAudio && { label: t('删除录音'), onClick: actions.deleteRecording },
        { label: t('删除笔记'), danger: true, onClick: actions.deleteNote },
        SEPARATOR,
        { kind: 'text', content: <NoteFacts note={note} /> },
      ]}
    />
  )
}

/** Dates and length of a note, for its menu. The length is counted only when the menu is open. */
function NoteFacts({ note }: { note: NoteEntry }) {
  const { t, dateLocale } = useI18n()
  const facts = [
    { label: t('创建时间'), value: formatNoteDateTime(note.createdAt, dateLocale) },
    { label: t('修改时间'), value: formatNoteDateTime(note.updatedAt ?? note.createdAt, dateLocale) },
    { label: t('字数'), value: noteCharCount(noteBody(note)) },
  ]
  return (
    <dl className="note-facts">
      {facts.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
