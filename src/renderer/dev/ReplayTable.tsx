/*
 * Renders replay runs as a table with one row per record, in the order given. A successful run
 * with a result fills all five columns; any other run shows its error across the last four. With
 * no records, a single row says either that the first result is awaited or that nothing has run
 * yet, depending on `isRunning`.
 */
import { useI18n } from '../base/i18n'
import type { ReplayRunRecord } from './replay-summary'

interface ReplayTableProps {
  /**
   * Each `index` counts from 0 and serves as the row's key, so it must be unique here; index 0 is
   * shown as run 1.
   */
  records: readonly ReplayRunRecord[]
  isRunning: boolean
}

export function ReplayTable({ records, isRunning }: ReplayTableProps) {
  const { t } = useI18n()
  return (
    <table className="replay-table">
      <thead>
        <tr>
          <th>#</th>
          <th>{t('字数')}</th>
          <th>{t('耗时(ms)')}</th>
          <th>close</th>
          <th>final text</th>
        </tr>
      </thead>
      <tbody>
        {records.length === 0 && (
          <tr>
            <td colSpan={5}>{isRunning ? t('等待首条结果…') : t('尚未运行')}</td>
          </tr>
        )}
        {records.map(({ index, ok, error, result }) =>
          ok && result ? (
            <tr key={index}>
              <td>{index + 1}</td>
              <td>{result.chars}</td>
              <td>{result.elapsedMs}</td>
              <td>
                {result.closeCode}
                {result.asrDoneSeen && '✓'}
              </td>
              <td className="replay-table__text selectable" title={result.finalText}>
                {result.finalText || t('(空)')}
              </td>
            </tr>
          ) : (
            <tr key={index} className="replay-table__failure">
              <td>{index + 1}</td>
              <td colSpan={4} className="selectable">
                {error ?? 'unknown error'}
              </td>
            </tr>
          ),
        )}
      </tbody>
    </table>
  )
}
