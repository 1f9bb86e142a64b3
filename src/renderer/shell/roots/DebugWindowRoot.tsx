/*
 * Shows the developer view in a window of its own, below a toolbar with a button that keeps the
 * window on top. The content waits for the bridge and the first snapshot, while the pinned state
 * lives only in the toolbar.
 */
import { Pin } from 'lucide-react'
import { useState } from 'react'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { SnapshotGate } from '../../base/snapshots'
import { DevView } from '../../dev/DevView'
import { Button } from '../../widgets/Button'
import { Tooltip } from '../../widgets/Tooltip'
import { AppProviders } from '../AppProviders'
import './DebugWindowRoot.css'

export default function DebugWindowRoot() {
  return (
    <BridgeGate>
      <SnapshotGate failureText="无法加载调试面板。">
        <AppProviders>
          <div className="debug-window">
            <DebugToolbar />
            <DevView />
          </div>
        </AppProviders>
      </SnapshotGate>
    </BridgeGate>
  )
}

function DebugToolbar() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const [isPinned, setPinned] = useState(false)
  // Shows the state that the call answers with, and the requested one if it answers null or
  // undefined. Unpinned, it requests true: the answer false leaves the button unpinned, no answer
  // makes it pinned.
  const pin = async () => setPinned((await api.debugSetAlwaysOnTop(!isPinned)) ?? !isPinned)
  return (
    <header className="debug-toolbar">
      <h1>{t('调试')}</h1>
      <Tooltip content={isPinned ? t('取消置顶') : t('置顶窗口')}>
        <Button size="sm" aria-pressed={isPinned} onClick={() => void pin()}>
          <Pin aria-hidden />
          {isPinned ? t('已置顶') : t('置顶')}
        </Button>
      </Tooltip>
    </header>
  )
}
