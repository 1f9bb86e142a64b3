/*
 * Draws the capsule window from the newest snapshot, once the bridge is there. The gate gives the
 * hook a way to read and a way to follow snapshots, and keeps what they bring in its state. It
 * then shows an error panel, nothing at all, or the view with its theme, language and tooltips.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { deepEqual } from '#shared/snapshot/deep-equal'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { BootErrorPanel } from '../../base/ErrorPanel'
import { I18nProvider, systemLanguage } from '../../base/i18n'
import { useSnapshotSource } from '../../base/useSnapshotSource'
import { CapsuleView } from '../../capsule/CapsuleView'
import { TooltipProvider } from '../../widgets/Tooltip'
import { useThemePreference } from '../theme'

export default function CapsuleWindowRoot() {
  return (
    <BridgeGate>
      <CapsuleSnapshotGate />
    </BridgeGate>
  )
}

function CapsuleSnapshotGate() {
  const api = useDesktopApi()
  const [snapshot, setSnapshot] = useState<CapsuleWindowSnapshot | null>(null)
  const source = { read: api.getCapsuleSnapshot, follow: api.onCapsuleSnapshot }
  // A snapshot equal to the shown one leaves the state as it is, so a repeated message doesn't
  // redraw the view.
  const error = useSnapshotSource(source, '无法加载快速笔记窗口。', next => {
    // Renders each snapshot synchronously, because the next key press has to act on the state that it brings.
    flushSync(() => setSnapshot(shown => (deepEqual(shown, next) ? shown : next)))
  })

  // The error is checked first, so it takes precedence over a snapshot. The panel stands outside
  // `I18nProvider` and therefore gets the system's language directly.
  if (error) return <BootErrorPanel error={error} language={systemLanguage()} />
  return snapshot && <CapsuleWindow snapshot={snapshot} />
}

function CapsuleWindow({ snapshot }: { snapshot: CapsuleWindowSnapshot }) {
  useThemePreference(snapshot.themePreference ?? 'system')
  return (
    <I18nProvider language={snapshot.uiLocale.resolved}>
      <TooltipProvider>
        <CapsuleView snapshot={snapshot} />
      </TooltipProvider>
    </I18nProvider>
  )
}
