/*
 * Maps each action that needs confirming to the title, consequence and button label of its dialog.
 * It only builds text; the action itself is carried out elsewhere.
 */
import type { Translate } from '#shared/i18n/translate'
import type { Question } from '../../widgets/ConfirmDialog'
import type { NoteConfirmAction } from '../page-state'

/** Text of the dialog in which the user confirms an action on notes or folders. */
export function questionOf(action: NoteConfirmAction, t: Translate): Question {
  // There is no default case: with strict checks, a new kind of action without a question fails to
  // compile, because the function must return a `Question`.
  switch (action.kind) {
    case 'delete_note':
      // Without a recording `consequence` is falsy, so nothing is said about audio.
      return {
        title: t('删除这条笔记？'),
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
      // Counts the ids in the action, so `['a', 'b']` asks about 2 notes.
      return {
        title: t('删除 {{count}} 条笔记？', { count: action.ids.length }),
        consequence: t('录音文件也会被删除，且无法撤销。'),
        confirmLabel: t('删除'),
      }
    case 'permanent_delete':
      return {
        title: t('永久删除？'),
        consequence: t('笔记及其录音和附件将永久删除。'),
        confirmLabel: t('永久删除'),
      }
    case 'empty_trash':
      return {
        title: t('清空回收站？'),
        consequence: t('回收站中的笔记将永久删除。'),
        confirmLabel: t('清空'),
      }
    case 'delete_folder':
      return {
        title: t('删除文件夹？'),
        consequence: t('其中的笔记会移到「未分类」。'),
        confirmLabel: t('删除'),
      }
  }
}
