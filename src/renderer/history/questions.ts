/*
 * Maps each kind of confirmable action to the translated title, consequence and button label of
 * its dialog.
 */
import type { Translate } from '#shared/i18n/translate'
import type { Question } from '../widgets/ConfirmDialog'
import type { HistoryConfirmAction } from './page-state'

/** Text of the dialog in which the user confirms an action on dictations. */
export function questionOf(action: HistoryConfirmAction, t: Translate): Question {
  // There is no default case: with strict type checks, a new kind of action without a question is
  // a compile error.
  switch (action.kind) {
    case 'delete_entry':
      // Without a recording, `&&` yields the falsy `hasAudio` instead of a sentence about it.
      return {
        title: t('删除这条记录？'),
        consequence: action.entry.hasAudio && t('录音文件将同时被删除。'),
        confirmLabel: t('删除'),
      }
    case 'delete_recording':
      return {
        title: t('仅删除录音文件？'),
        consequence: t('文字记录将保留，但无法再播放录音。'),
        confirmLabel: t('删除录音'),
      }
    case 'delete_selected':
      return {
        title: t('删除 {{count}} 条记录？', { count: action.ids.length }),
        consequence: t('录音文件也会被删除，且无法撤销。'),
        confirmLabel: t('删除'),
      }
    case 'convert_to_note':
      return {
        title: t('转为笔记'),
        consequence: t('移到笔记后，原记录将被删除。'),
        confirmLabel: t('确认转移'),
        isHarmless: true,
      }
  }
}
