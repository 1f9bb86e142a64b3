import { lazy, startTransition, useDeferredValue, useEffect, useState } from 'react'
import { needsSetup } from '#shared/settings/needs-setup'
import type { UserSettings } from '#shared/settings/schema'
import { BridgeGate } from '../base/BridgeGate'
import type { PageApi } from '../base/bridge/desktop-api'
import { saveDraftsOnRequest } from '../base/bridge/draft-flushers'
import { systemLanguage, useI18n } from '../base/i18n'
import type { SettingsDraft } from '../base/settings-draft/settings-draft'
import { useSettingsDraft } from '../base/settings-draft/useSettingsDraft'
import { SnapshotStore } from '../base/snapshot-store'
import { SnapshotProvider, useDesktopApi, useSnapshot } from '../base/snapshots'
import { WelcomeDemo } from '../onboarding/WelcomeDemo'
import { ForcedUpdateOverlay } from '../updates/ForcedUpdateOverlay'
import { useToast } from '../widgets/toasts'
import { AppProviders } from './AppProviders'
import { BootErrorPanel } from './ErrorPanel'
import { ForcedLogoutNotice, useForcedLogout } from './ForcedLogoutNotice'
import { MainFrame } from './MainFrame'
import { playTonesOnRequest } from './recording-tones'
import { useMainTheme } from './theme'
import { useSnapshotSource } from './useWindowSnapshot'

const AuthView = lazy(async () => ({ default: (await import('../account/AuthView')).AuthView }))

export default function MainApp() {
  return <BridgeGate>{api => <MainWindow api={api} />}</BridgeGate>
}

function MainWindow({ api }: { api: PageApi }) {
  const [draft, settings] = useSettingsDraft(api)
  const [snapshots] = useState(() => new SnapshotStore())
  const [isReady, setReady] = useState(false)
  const source = { read: api.getSnapshot, follow: api.onSnapshot }
  const error = useSnapshotSource(source, '无法加载初始快照。', snapshot => {
    if (!draft.takeIn(snapshot)) return
    snapshots.show(snapshot)
    // A transition waits for the first screen's code, without a fallback.
    startTransition(() => setReady(true))
  })
  useEffect(() => playTonesOnRequest(api), [api])
  useEffect(() => saveDraftsOnRequest(api), [api])

  if (error) return <BootErrorPanel error={error} language={systemLanguage()} />
  if (!isReady || !settings) return null
  return (
    <SnapshotProvider api={api} snapshots={snapshots}>
      <LocalizedScreens settings={settings} draft={draft} />
    </SnapshotProvider>
  )
}

interface ScreensProps {
  settings: UserSettings
  draft: SettingsDraft
}

function LocalizedScreens(props: ScreensProps) {
  const language = useSnapshot(snapshot => snapshot.uiLocale.resolved)
  return (
    <AppProviders language={language}>
      <Screens {...props} />
    </AppProviders>
  )
}

function Screens({ settings, draft }: ScreensProps) {
  const { t } = useI18n()
  const toast = useToast()
  const api = useDesktopApi()
  const [logoutReason, clearLogoutReason] = useForcedLogout(api)
  const isUpdateRequired = useSnapshot(snapshot => snapshot.update.updateRequired)
  // Deferred: who signs out sees the last screen until the next one is loaded.
  const auth = useDeferredValue(useSnapshot(snapshot => snapshot.auth))
  const isSignedIn = auth.status === 'authenticated'
  const isCompact = !isSignedIn || needsSetup(settings)

  useMainTheme(settings.theme, api)
  useEffect(() => void api.setMainWindowCompact(isCompact).catch(() => {}), [api, isCompact])
  useEffect(() => draft.onSaveFailed(() => void toast.show(t('保存失败，请重试。'))), [draft, toast, t])

  return (
    <>
      {isSignedIn ? (
        <MainFrame settings={settings} />
      ) : (
        <>
          <AuthView
            desktopApi={api}
            pendingEmail={auth.email}
            initialMode={auth.status === 'pending_email_verification' ? 'verify-email' : 'login'}
            onChangeLanguage={uiLanguage => {
              draft.edit(current => ({ ...current, uiLanguage }))
              void draft.flush().catch(() => toast.show(t('保存失败，请重试。')))
            }}
            stage={<WelcomeDemo settings={settings} />}
          />
          {logoutReason && <ForcedLogoutNotice reason={logoutReason} onClose={clearLogoutReason} />}
        </>
      )}
      {isUpdateRequired && <ForcedUpdateOverlay />}
    </>
  )
}
