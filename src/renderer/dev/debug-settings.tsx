import { createContext, type ReactNode, useContext } from 'react'
import type { UserSettings } from '#shared/settings/schema'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useToast } from '../widgets/toasts'
import { useAttempt } from './useAttempt'

type SettingsPatch = Partial<UserSettings>

interface DebugSettings {
  /** Saves the patch on top of the latest settings, and then shows the text `done` in a toast. */
  saveDebugSettings: (
    patch: SettingsPatch | ((current: UserSettings) => SettingsPatch),
    done?: string,
  ) => Promise<void>
  isSaving: boolean
}

const DebugSettingsContext = createContext<DebugSettings | null>(null)

/** Shared by all sections of the debug window: while one control saves settings, no other can do so. */
export function DebugSettingsProvider({ children }: { children: ReactNode }) {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const { attempt, isRunning: isSaving } = useAttempt()

  const saveDebugSettings: DebugSettings['saveDebugSettings'] = (patch, done) =>
    attempt(
      'debug save settings',
      async () => {
        const { settings } = await api.getSnapshot()
        await api.saveSettings({ ...settings, ...(typeof patch === 'function' ? patch(settings) : patch) })
        if (done) toast.show(done)
      },
      t('保存失败'),
    )
  return <DebugSettingsContext value={{ saveDebugSettings, isSaving }}>{children}</DebugSettingsContext>
}

export function useDebugSettings(): DebugSettings {
  const settings = useContext(DebugSettingsContext)
  if (!settings) throw new Error('There is no DebugSettingsProvider above')
  return settings
}
