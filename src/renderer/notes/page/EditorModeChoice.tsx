import { CodeXml, Eye, type LucideIcon, PenLine } from 'lucide-react'
import { NOTE_EDITOR_MODES } from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import type { NoteEditorMode } from '../saving/useNoteEditorMode'
import { MenuChoice } from './NoteToolbarMenu'

/** Their names are to be translated. */
export const EDITOR_MODE_LOOKS: Record<NoteEditorMode, { name: string; Icon: LucideIcon }> = {
  wysiwyg: { name: '所见即所得', Icon: PenLine },
  source: { name: '源码模式', Icon: CodeXml },
  preview: { name: '预览', Icon: Eye },
}

interface EditorModeChoiceProps {
  mode: NoteEditorMode
  isAiAtWork: boolean
  onChoose: (mode: NoteEditorMode) => void
}

export function EditorModeChoice({ mode, isAiAtWork, onChoose }: EditorModeChoiceProps) {
  const { t } = useI18n()
  return (
    <MenuChoice
      label={t('编辑模式')}
      options={NOTE_EDITOR_MODES.map(value => {
        const { name, Icon } = EDITOR_MODE_LOOKS[value]
        return { value, label: t(name), icon: <Icon aria-hidden /> }
      })}
      value={mode}
      onChoose={onChoose}
      refusal={isAiAtWork && t('请先完成或取消 AI 处理')}
    />
  )
}
