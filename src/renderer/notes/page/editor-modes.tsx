import { CodeXml, Eye, type LucideIcon, PenLine } from 'lucide-react'
import type { Translate } from '#shared/i18n/translate'
import { NOTE_EDITOR_MODES } from '#shared/settings/vocabulary'
import type { ContextMenuItem } from '../../widgets/useContextMenu'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'

/** Icons of the editor modes, and their names as translation keys. */
export const EDITOR_MODE_LOOKS: Record<NoteEditorMode, { name: string; Icon: LucideIcon }> = {
  wysiwyg: { name: '所见即所得', Icon: PenLine },
  source: { name: '源码模式', Icon: CodeXml },
  preview: { name: '预览', Icon: Eye },
}

interface EditorModeRequest {
  mode: NoteEditorMode
  isAiAtWork: boolean
  onChoose: (mode: NoteEditorMode) => void
  t: Translate
}

export function editorModeItems({ mode, isAiAtWork, onChoose, t }: EditorModeRequest): ContextMenuItem[] {
  return NOTE_EDITOR_MODES.map(value => {
    const { name, Icon } = EDITOR_MODE_LOOKS[value]
    return {
      label: t(name),
      icon: <Icon aria-hidden />,
      checked: value === mode,
      disabled: isAiAtWork,
      hint: isAiAtWork ? t('请先完成或取消 AI 处理') : undefined,
      onClick: () => onChoose(value),
    }
  })
}
