import type { RecordingStorageInfo } from '#shared/history/records'
import { useI18n } from '../../base/i18n'
import { formatByteSize } from './byte-size'
import './StorageOverview.css'

interface StorageOverviewProps {
  info: RecordingStorageInfo | null
  isLoading: boolean
}

/** What the recordings take, beside the disk that they lie on. */
export function StorageOverview({ info, isLoading }: StorageOverviewProps) {
  const { t } = useI18n()
  if (!info) return isLoading && <p className="storage-overview__status">{t('计算存储用量…')}</p>

  const { totalBytes, fileCount, diskTotal, diskUsed } = info
  const free = Math.max(0, diskTotal - diskUsed)
  const shareOf = (bytes: number) => (diskTotal ? Math.min(100, (bytes / diskTotal) * 100) : 0)
  const used = shareOf(diskUsed)
  return (
    <div className="storage-overview">
      <section>
        <h4>{t('Nuvra 录音')}</h4>
        <p className="storage-overview__metric">{formatByteSize(totalBytes)}</p>
        <p>{t('{{count}} 个文件', { count: fileCount })}</p>
      </section>
      <section>
        <header>
          <h4>{t('{{pct}}% 可用', { pct: Math.round(shareOf(free)) })}</h4>
          <span>{t('总容量 {{size}}', { size: formatByteSize(diskTotal) })}</span>
        </header>
        <div
          className="storage-overview__disk"
          role="progressbar"
          aria-label={t('系统已用 {{size}}', { size: formatByteSize(diskUsed) })}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={Math.round(used)}
        >
          <i style={{ width: `${used}%` }} />
        </div>
        <footer>
          <span>{t('系统已用 {{size}}', { size: formatByteSize(diskUsed) })}</span>
          <span>{t('系统可用 {{size}}', { size: formatByteSize(free) })}</span>
        </footer>
      </section>
    </div>
  )
}
