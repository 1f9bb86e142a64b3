/*
 * Shows the size and number of the recordings and, if the disk's total is above zero, a bar of how
 * full the disk is. The figures come in as props; just the percentages and the free space are
 * worked out here.
 */
import type { RecordingStorageInfo } from '#shared/history/records'
import { useI18n } from '../../base/i18n'
import { formatByteSize } from '../../widgets/byte-size'
import './StorageOverview.css'

interface StorageOverviewProps {
  info: RecordingStorageInfo | null
  isLoading: boolean
}

/** Shows how much space the recordings take, and how full their disk is, if that can be measured. */
export function StorageOverview({ info, isLoading }: StorageOverviewProps) {
  const { t } = useI18n()
  // Known sizes stay visible during a reload, because the loading text appears only while there
  // are none. With no sizes and no loading, nothing is rendered.
  if (!info) return isLoading && <p className="storage-overview__status">{t('计算存储用量…')}</p>

  const { totalBytes, fileCount, diskTotal, diskUsed } = info
  return (
    <div className="storage-overview">
      <section>
        <h4>{t('Nuvra 录音')}</h4>
        <p className="storage-overview__metric">{formatByteSize(totalBytes)}</p>
        <p>{t('{{count}} 个文件', { count: fileCount })}</p>
      </section>
      {diskTotal > 0 && <DiskOverview total={diskTotal} used={diskUsed} />}
    </div>
  )
}

/**
 * Needs a total above zero, which the caller checks, because the percentages divide by it.
 */
function DiskOverview({ total, used }: { total: number; used: number }) {
  const { t } = useI18n()
  // Never negative, even if more is reported as used than the total.
  const free = Math.max(0, total - used)
  // With a total of 500 and 125 used, the bar is at 25% and the heading says 75% is free.
  const percentOf = (bytes: number) => Math.min(100, (bytes / total) * 100)
  return (
    <section>
      <header>
        <h4>{t('{{pct}}% 可用', { pct: Math.round(percentOf(free)) })}</h4>
        <span>{t('总容量 {{size}}', { size: formatByteSize(total) })}</span>
      </header>
      <div
        className="storage-overview__disk"
        role="progressbar"
        aria-label={t('系统已用 {{size}}', { size: formatByteSize(used) })}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percentOf(used))}
      >
        <i style={{ width: `${percentOf(used)}%` }} />
      </div>
      <footer>
        <span>{t('系统已用 {{size}}', { size: formatByteSize(used) })}</span>
        <span>{t('系统可用 {{size}}', { size: formatByteSize(free) })}</span>
      </footer>
    </section>
  )
}
