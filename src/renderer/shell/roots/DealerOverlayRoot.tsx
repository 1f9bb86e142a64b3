import { useEffect, useState } from 'react'
import type { ThemePreference } from '#shared/settings/vocabulary'
import type { AppSnapshot } from '#shared/snapshot/records'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { getDesktopApi } from '../../base/bridge/desktop-api'
import { DealerOverlayApp } from '../../dealer/overlay/DealerOverlayApp'
import { useThemePreference } from '../theme'

/** Lies above the outside sites: an error of its own would only be in their way. */
export default function DealerOverlayRoot() {
  if (!getDesktopApi()) return null
  return (
    <BridgeGate>
      <DealerOverlayWindow />
    </BridgeGate>
  )
}

function DealerOverlayWindow() {
  const api = useDesktopApi()
  const [theme, setTheme] = useState(themeOfAddress)
  useEffect(() => {
    const follow = ({ settings }: AppSnapshot) => setTheme(settings.theme)
    api
      .getSnapshot()
      .then(follow, error => console.error('[nuv-renderer] dealer overlay snapshot failed', error))
    return api.onSnapshot(follow)
  }, [api])
  useThemePreference(theme)
  return <DealerOverlayApp />
}

/** Until the first snapshot. */
function themeOfAddress(): ThemePreference {
  return document.documentElement.dataset.theme === 'dark' ? 'dark' : 'light'
}
