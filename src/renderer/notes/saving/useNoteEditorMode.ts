import type { NoteEntry } from '#shared/notes/records'
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsDraft } from '../../base/settings-draft/settings'
import { useToast } from '../../widgets/toasts'
import { getNoteSaveQueue, resolveSaveSessionHtml } from './save-queue'

export type NoteEditorMode = UserSettings['noteEditorMode']

interface OpenNote {
  note: NoteEntry
  view: 'notes' | 'trash'
  isAiWorkRunning: boolean
}

/** Whether the open note is edited as formatted text or as Markdown, or only shown. */
export function useNoteEditorMode({ note, view, isAiWorkRunning }: OpenNote) {
  const setting = useSettings(({ noteEditorMode }) => noteEditorMode)
  const { edit } = useSettingsDraft()
  const toast = useToast()
  const { t } = useI18n()
  const isUnreadable = () => {
    const session = getNoteSaveQueue().getSession(note.sessionId)
    // Only unsaved Markdown can fail to be converted. Checking formatted text, too, would delay typing.
    return session.kind === 'source-dirty' && !resolveSaveSessionHtml(session).ok
  }

  const mode = view === 'trash' ? 'preview' : setting !== 'source' && isUnreadable() ? 'source' : setting

  return {
    effectiveMode: mode,
    isWysiwygEditing: mode === 'wysiwyg',

    handleNoteEditorModeChange(next: NoteEditorMode): void {
      if (view === 'trash' || isAiWorkRunning || next === mode) return
      if (isUnreadable()) return void toast.show(t('无法解析 Markdown，请检查语法后再切换'))
      getNoteSaveQueue()
        .flush(note.sessionId)
        .catch(() => {})
      if (next === 'source' && !isAdjustmentKnown) {
        isAdjustmentKnown = true
        toast.show(t('源码与所见即所得互转时，部分格式可能被微调'))
      }
      edit(settings => ({ ...settings, noteEditorMode: next }))
    },
  }
}

/** Whether the user was told, since the start, that changing the mode may adjust some formatting. */
let isAdjustmentKnown = false
