import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import type { UserSettings } from '#shared/settings/schema'
import { useDesktopApi } from '../BridgeGate'
import { registerDraftFlusher } from '../bridge/draft-flushers'
import { useSelected } from '../useSelected'
import { SettingsDraft } from './settings-draft'

const SettingsContext = createContext<SettingsDraft | null>(null)

/** Holds the window's draft, which the window feeds with its snapshots. */
export function SettingsProvider({ children }: { children: ReactNode }) {
  const api = useDesktopApi()
  const [draft] = useState(() => new SettingsDraft(api.saveSettings))
  useEffect(() => registerDraftFlusher(draft.flush), [draft])
  return <SettingsContext value={draft}>{children}</SettingsContext>
}

/**
 * The settings as the user sees them, saved or not; of these a component shows what it selects.
 *
 *     const theme = useSettings(settings => settings.theme)
 *     const change = useSettingsChange()
 *     change({ theme: 'dark' })
 */
export function useSettings<Selected>(select: (settings: UserSettings) => Selected): Selected {
  return useSelected(useSettingsDraft(), settings => select(settings!))
}

export function useSettingsDraft(): SettingsDraft {
  const draft = useContext(SettingsContext)
  if (!draft) throw new Error('There is no SettingsProvider above')
  return draft
}

/** Replaces some of the settings and leaves the others. */
export function useSettingsChange(): (changed: Partial<UserSettings>) => void {
  const { edit } = useSettingsDraft()
  return changed => edit(settings => ({ ...settings, ...changed }))
}
