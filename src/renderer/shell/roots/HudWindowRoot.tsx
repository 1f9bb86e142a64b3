import { BridgeGate } from '../../base/BridgeGate'
import type { PageApi } from '../../base/bridge/desktop-api'
import { I18nProvider } from '../../base/i18n'
import { Hud } from '../../hud/Hud'
import { BootErrorPanel } from '../ErrorPanel'
import { useThemePreference } from '../theme'
import { useWindowSnapshot } from '../useWindowSnapshot'

export default function HudWindowRoot() {
  return <BridgeGate>{api => <HudWindow api={api} />}</BridgeGate>
}

function HudWindow({ api }: { api: PageApi }) {
  const { snapshot, language, error } = useWindowSnapshot(
    { read: api.getSnapshot, follow: api.onSnapshot },
    '无法加载 HUD 快照。',
  )
  useThemePreference(snapshot?.settings.theme, api)
  if (error) return <BootErrorPanel error={error} language={language} />
  return (
    <I18nProvider language={language}>
      <Hud snapshot={snapshot} />
    </I18nProvider>
  )
}
