import { Pin } from 'lucide-react'
import { useState } from 'react'
import { BridgeGate } from '../../base/BridgeGate'
import type { PageApi } from '../../base/bridge/desktop-api'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { Tooltip } from '../../widgets/Tooltip'
import { AppProviders } from '../AppProviders'
import { BootErrorPanel } from '../ErrorPanel'
import { useWindowSnapshot } from '../useWindowSnapshot'
import './DebugWindowRoot.css'

export default function DebugWindowRoot() {
  return <BridgeGate>{api => <DebugWindow api={api} />}</BridgeGate>
}

function DebugWindow({ api }: { api: PageApi }) {
  const { language, error } = useWindowSnapshot(
    { read: api.getSnapshot, follow: api.onSnapshot },
    '无法加载调试面板。',
  )
  return (
    <AppProviders language={language}>
      {error ? <BootErrorPanel error={error} language={language} /> : <DebugToolbar api={api} />}
    </AppProviders>
  )
}

function DebugToolbar({ api }: { api: PageApi }) {
  const { t } = useI18n()
  const [isPinned, setPinned] = useState(false)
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
