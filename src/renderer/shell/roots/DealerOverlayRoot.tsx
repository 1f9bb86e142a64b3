import { useEffect, useState } from 'react'
import type { ThemePreference } from '#shared/settings/vocabulary'
import type { AppSnapshot } from '#shared/snapshot/records'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { getDesktopApi } from '../../base/bridge/desktop-api'
import { DealerOverlayApp } from '../../dealer/overlay/DealerOverlayApp'
import { useThemePreference } from '../theme'

/**
 * The window above the outside sites, which draws tooltips and notices. Without a connection to its main
 * process it stays empty, because an error message would cover the sites.
 */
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

/** The theme given in the page's address, used until the first snapshot arrives. */
function themeOfAddress(): ThemePreference {
  return document.documentElement.dataset.theme === 'dark' ? 'dark' : 'light'
}
