import type { Translate } from '#shared/i18n/translate'
import type { Question } from '../widgets/ConfirmDialog'
import type { PhrasesDialog } from './phrases-page-state'

/** Returns the question that the user must confirm before a group or several phrases are deleted. */
export function questionOf(dialog: PhrasesDialog | null, t: Translate): Question | null {
  switch (dialog?.phase) {
    case 'confirm_delete_group':
      return {
        title: t('删除分组“{{name}}”？', { name: dialog.group.name }),
        consequence: t('分组内的常用语会移至未分组，不会被删除。'),
        confirmLabel: t('删除'),
      }
    case 'confirm_delete_phrases':
      return {
        title: t('删除选中的 {{count}} 条常用语？', { count: dialog.ids.length }),
        consequence: t('删除后会同步到已登录的所有设备。'),
        confirmLabel: t('删除'),
      }
    default:
      return null
  }
}
