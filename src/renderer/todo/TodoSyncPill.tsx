/*
 * Shows the phase of the synchronisation as a button with an icon, a short code and a tooltip. All
 * three are looked up by phase in one table, so the component itself only treats "syncing"
 * specially.
 */
import {
  Cloud,
  CloudOff,
  CloudUpload,
  GitCompareArrows,
  type LucideIcon,
  RefreshCw,
  RotateCw,
} from 'lucide-react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { Tooltip } from '../widgets/Tooltip'
import type { TodoSyncBadge } from './page-state'

/**
 * The `Record` type demands an entry for each phase. The hints are keys for `t`, so they are
 * translated only when rendered.
 */
const LOOKS: Record<TodoSyncBadge['phase'], { code: string; hint: string; Icon: LucideIcon }> = {
  syncing: { code: 'SYNCING', hint: '正在同步待办…', Icon: RefreshCw },
  conflict: { code: 'CONFLICT', hint: '有待办需要选择保留的版本。', Icon: GitCompareArrows },
  offline: { code: 'OFFLINE', hint: '离线，连网后同步', Icon: CloudOff },
  error: { code: 'RETRY', hint: '待办同步失败，请重试。', Icon: RotateCw },
  pending: { code: 'PENDING', hint: '{{count}} 项等待同步', Icon: CloudUpload },
  synced: { code: 'SYNCED', hint: '待办已同步', Icon: Cloud },
}

/** Shows the state of the synchronisation. A click synchronises the to-dos. */
export function TodoSyncPill({ badge, onSync }: { badge: TodoSyncBadge; onSync: () => void }) {
  const { t } = useI18n()
  const { code, hint, Icon } = LOOKS[badge.phase]
  // `aria-disabled` by itself only announces the state and blocks no click, so `onSync` has to
  // cope with a call during a synchronisation.
  const isSyncing = badge.phase === 'syncing'
  return (
    <Tooltip content={t(hint, { count: 'count' in badge ? badge.count : undefined })}>
      <Button
        size="xs"
        className="todo-sync"
        data-phase={badge.phase}
        aria-label={t('同步待办')}
        aria-disabled={isSyncing}
        onClick={onSync}
      >
        <Icon className={isSyncing ? 'spinner' : undefined} aria-hidden />
        {code}
      </Button>
    </Tooltip>
  )
}
