import { useI18n } from '../../base/i18n'
import { parseBatchPhrases } from './batch-lines'

/** Says how many phrases the typed lines will add. */
export function BatchPreview({ lines }: { lines: string }) {
  const { t } = useI18n()
  const { items, skippedInvalid } = parseBatchPhrases(lines)
  return (
    <p className="phrase-editor__preview">
      {t('将添加 {{count}} 条常用语', { count: items.length })}
      {skippedInvalid > 0 && ` · ${t('已跳过 {{count}} 条无效项', { count: skippedInvalid })}`}
    </p>
  )
}
