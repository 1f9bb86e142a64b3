import { lazy, useEffect } from 'react'
import type { AppSnapshot } from '#shared/records/snapshot'
import { needsSetup } from '#shared/settings/needs-setup'
import type { UserSettings } from '#shared/settings/schema'
import type { PageApi } from '../bridge/desktop-api'
import { saveDraftsOnRequest } from '../bridge/draft-flushers'
import { WelcomeDemo } from '../onboarding/WelcomeDemo'
import type { SettingsDraft } from '../settings-draft/settings-draft'
import { useSettingsDraft } from '../settings-draft/useSettingsDraft'
import { useToast } from '../widgets/toasts'
import { AppProviders } from './AppProviders'
import { BridgeGate } from './BridgeGate'
import { BootErrorPanel } from './ErrorPanel'
import { ForcedLogoutNotice, useForcedLogout } from './ForcedLogoutNotice'
import { ForcedUpdateOverlay } from './ForcedUpdateOverlay'
import { useI18n } from './i18n'
import { MainFrame } from './MainFrame'
import { playTonesOnRequest } from './recording-tones'
import { useMainTheme } from './theme'
import { useWindowSnapshot } from './useWindowSnapshot'

/** Snapshots are shown in transitions, which wait for it without a fallback. */
const AuthView = lazy(async () => ({ default: (await import('../account/AuthView')).AuthView }))

export default function MainApp() {
  return <BridgeGate>{api => <MainWindow api={api} />}</BridgeGate>
}

function MainWindow({ api }: { api: PageApi }) {
  const [draft, settings] = useSettingsDraft(api)
  const { snapshot, language, error } = useWindowSnapshot(
    { read: api.getSnapshot, follow: api.onSnapshot },
    '无法加载初始快照。',
    draft.takeIn,
  )
  useEffect(() => playTonesOnRequest(api), [api])
  useEffect(() => saveDraftsOnRequest(api), [api])

  if (error) return <BootErrorPanel error={error} language={language} />
  if (!snapshot || !settings) return null
  return (
    <AppProviders language={language}>
      <Screens api={api} snapshot={snapshot} settings={settings} draft={draft} />
    </AppProviders>
  )
}

interface ScreensProps {
  api: PageApi
  snapshot: AppSnapshot
  settings: UserSettings
  draft: SettingsDraft
}

function Screens({ api, snapshot, settings, draft }: ScreensProps) {
  const { t } = useI18n()
  const toast = useToast()
  const [logoutReason, clearLogoutReason] = useForcedLogout(api)
  const { auth, update } = snapshot
  const isSignedIn = auth.status === 'authenticated'
  const isCompact = !isSignedIn || needsSetup(settings)

  useMainTheme(settings.theme, api)
  useEffect(() => void api.setMainWindowCompact(isCompact).catch(() => {}), [api, isCompact])
  useEffect(() => draft.onSaveFailed(() => void toast.show(t('保存失败，请重试。'))), [draft, toast, t])

  return (
    <>
      {isSignedIn ? (
        <MainFrame api={api} snapshot={snapshot} settings={settings} />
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
      {update.updateRequired && <ForcedUpdateOverlay update={update} api={api} />}
    </>
  )
}
