import { CodeXml, Eye, type LucideIcon, PenLine } from 'lucide-react'
import type { NoteEditorMode } from '../saving/use-note-editor-mode'

/** Their names are to be translated. */
export const EDITOR_MODE_LOOKS: Record<NoteEditorMode, { name: string; Icon: LucideIcon }> = {
  wysiwyg: { name: '所见即所得', Icon: PenLine },
  source: { name: '源码模式', Icon: CodeXml },
  preview: { name: '预览', Icon: Eye },
}
