import { useEffect, useRef } from 'react'
import type { DealerState } from '#shared/dealer/records'
import { BridgeGate } from '../../base/BridgeGate'
import type { PageApi } from '../../base/bridge/desktop-api'
import { DealerGlobalNoticeBridge } from '../../widgets/DealerGlobalNoticeBridge'
import { AppProviders } from '../AppProviders'
import { BootErrorPanel } from '../ErrorPanel'
import { useThemePreference } from '../theme'
import { useWindowSnapshot } from '../useWindowSnapshot'

export default function DealerWorkspaceRoot() {
  return <BridgeGate>{api => <DealerWorkspaceWindow api={api} />}</BridgeGate>
}

function DealerWorkspaceWindow({ api }: { api: PageApi }) {
  const { snapshot, language, error } = useWindowSnapshot(
    { read: api.getSnapshot, follow: api.onSnapshot },
    '无法加载 Dealer Workspace。',
  )
  useThemePreference(snapshot?.settings.theme, api)
  useSettleAnswer(snapshot?.dealer, api)
  return (
    <AppProviders language={language}>
      {error ? <BootErrorPanel error={error} language={language} /> : <DealerGlobalNoticeBridge api={api} />}
    </AppProviders>
  )
}

/** The process behind the page shows a dragged site again once the page has drawn its place. */
function useSettleAnswer(dealer: DealerState | undefined, api: PageApi): void {
  const answered = useRef(0)
  const token = dealer?.liftedSourceId ? 0 : (dealer?.settleHandoffToken ?? 0)
  useEffect(() => {
    if (token <= answered.current) return
    // A frame is on the screen when the next one begins.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        answered.current = token
        void api.dealerShellSettlePainted({ token })
      })
    })
    return () => cancelAnimationFrame(frame)
  }, [token, api])
}
