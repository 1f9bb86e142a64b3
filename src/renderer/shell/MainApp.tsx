/*
 * Chooses what the main window shows: sign-in, set-up or the frame with the views. `MainApp`
 * supplies the API and the settings draft, `MainWindow` waits for the first snapshot and feeds
 * snapshots to the draft, and `Screens` picks the screen from both. The order of nesting matters,
 * since each layer uses hooks that depend on the providers around it. A required update is laid
 * over whichever screen is showing.
 */
import { lazy, useDeferredValue, useEffect } from 'react'
import { needsSetup, withSetupCompleted } from '#shared/settings/needs-setup'
import { AuthView } from '../account/sign-in/AuthView'
import { BridgeGate, useDesktopApi } from '../base/BridgeGate'
import { saveDraftsOnRequest } from '../base/bridge/draft-flushers'
import { useI18n } from '../base/i18n'
import { loadedCode } from '../base/loaded-code'
import { SettingsProvider, useSettings, useSettingsDraft } from '../base/settings-draft/settings'
import { SnapshotGate, useSnapshot } from '../base/snapshots'
import { WelcomeDemo } from '../onboarding/WelcomeDemo'
import { ForcedUpdateOverlay } from '../updates/ForcedUpdateOverlay'
import { useToast } from '../widgets/toasts'
import { AppProviders } from './AppProviders'
import { ForcedLogoutNotice, useForcedLogout } from './ForcedLogoutNotice'
import { MainFrame } from './MainFrame'
import { playTonesOnRequest } from './recording-tones'
import { useMainTheme } from './theme'

const SetupView = lazy(
  loadedCode(async () => ({ default: (await import('../onboarding/SetupView')).SetupView })),
)

export default function MainApp() {
  return (
    <BridgeGate>
      <SettingsProvider>
        <MainWindow />
      </SettingsProvider>
    </BridgeGate>
  )
}

function MainWindow() {
  const api = useDesktopApi()
  const draft = useSettingsDraft()
  // The effects return what these functions return, so their listeners are removed on unmounting.
  // They sit outside of `SnapshotGate` and therefore don't wait for a snapshot.
  useEffect(() => playTonesOnRequest(api), [api])
  useEffect(() => saveDraftsOnRequest(api), [api])
  return (
    <SnapshotGate failureText="无法加载初始快照。" applySnapshot={draft.applySnapshot}>
      <AppProviders>
        <Screens />
      </AppProviders>
    </SnapshotGate>
  )
}

function Screens() {
  const api = useDesktopApi()
  const draft = useSettingsDraft()
  // Held here and not in the sign-in branch, so that a reason that arrives while the frame is
  // still showing is kept until the sign-in screen appears.
  const [logoutReason, clearLogoutReason] = useForcedLogout()
  const isUpdateRequired = useSnapshot(({ update }) => update.updateRequired)
  // Keeps the sign-in or set-up on the screen until the first view is ready, without a spinner.
  const isSignedIn = useDeferredValue(useSnapshot(({ auth }) => auth.status === 'authenticated'))
  const isUnprepared = useDeferredValue(useSettings(needsSetup))
  const isAskedByDesktop = useSnapshot(({ permissions }) => permissions.isAskedByDesktop)
  // Derived from the deferred values, so the window's size changes along with the screen and not
  // ahead of it. Signed out, or signed in with set-up still due, gives true; signed in and set up
  // gives false.
  const isCompact = !isSignedIn || isUnprepared

  useMainTheme(useSettings(({ theme }) => theme))
  // `void` keeps the promise from being returned, which React would take for a clean-up function.
  // A failed resize is ignored, as the screen works in either size.
  useEffect(() => void api.setMainWindowCompact(isCompact).catch(() => {}), [api, isCompact])
  useSaveFailureToast()

  return (
    <>
      {isSignedIn && isUnprepared && (
        <SetupView
          onComplete={() => draft.edit(settings => withSetupCompleted(settings, isAskedByDesktop))}
        />
      )}
      {isSignedIn && !isUnprepared && <MainFrame />}
      {!isSignedIn && (
        <>
          <AuthView stage={<WelcomeDemo />} />
          {logoutReason && <ForcedLogoutNotice reason={logoutReason} onClose={clearLogoutReason} />}
        </>
      )}
      {isUpdateRequired && <ForcedUpdateOverlay />}
    </>
  )
}

/**
 * Has to be called below `AppProviders`, which supplies the toasts. If `t` changes, the listener
 * is replaced, so the message appears in the current language.
 */
function useSaveFailureToast(): void {
  const draft = useSettingsDraft()
  const toast = useToast()
  const { t } = useI18n()
  useEffect(() => draft.onSaveFailed(() => void toast.show(t('保存失败，请重试。'))), [draft, toast, t])
}
