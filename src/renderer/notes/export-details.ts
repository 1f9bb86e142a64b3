import type { Translate } from '#shared/i18n/translate'

/** Tells the user that the disk was full or that an export lacks attachments; `undefined` for neither. */
export function exportDetailsOf(
  { missingFiles = 0, isDiskFull = false }: { missingFiles?: number; isDiskFull?: boolean },
  t: Translate,
): string | undefined {
  if (isDiskFull) return t('磁盘已满')
  return missingFiles > 0 ? t('{{count}} 个附件未能导出', { count: missingFiles }) : undefined
}
