import { useEffect, useRef } from 'react'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { SnapshotGate, useSnapshot } from '../../base/snapshots'
import { DealerGlobalNoticeBridge } from '../../dealer/DealerGlobalNoticeBridge'
import { DealerWorkspaceView } from '../../dealer/workspace/DealerWorkspaceView'
import { AppProviders } from '../AppProviders'
import { useThemePreference } from '../theme'

export default function DealerWorkspaceRoot() {
  return (
    <BridgeGate>
      <SnapshotGate failureText="无法加载 Dealer Workspace。">
        <AppProviders>
          <DealerWorkspaceWindow />
        </AppProviders>
      </SnapshotGate>
    </BridgeGate>
  )
}

function DealerWorkspaceWindow() {
  useThemePreference(useSnapshot(({ settings }) => settings.theme))
  useReportPanePainted()
  return (
    <>
      <DealerWorkspaceView />
      <DealerGlobalNoticeBridge />
    </>
  )
}

/** Reports after a drag that the panes are painted in place: then the helper process shows the sites. */
function useReportPanePainted(): void {
  const api = useDesktopApi()
  const answered = useRef(0)
  const token = useSnapshot(({ dealer }) => (dealer.liftedSourceId ? 0 : (dealer.settleHandoffToken ?? 0)))
  useEffect(() => {
    if (token <= answered.current) return
    // Waits for a second frame, since the first is visible on the screen only when that one begins.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        answered.current = token
        void api.dealerShellSettlePainted({ token })
      })
    })
    return () => cancelAnimationFrame(frame)
  }, [token, api])
}
