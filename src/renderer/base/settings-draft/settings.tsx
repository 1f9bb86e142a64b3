import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import type { UserSettings } from '#shared/settings/schema'
import { useDesktopApi } from '../BridgeGate'
import { registerDraftFlusher } from '../bridge/draft-flushers'
import { useSelected } from '../useSelected'
import { SettingsDraft } from './settings-draft'

const SettingsContext = createContext<SettingsDraft | null>(null)

/** Provides the settings draft of the window. The window passes each snapshot to the draft. */
export function SettingsProvider({ children }: { children: ReactNode }) {
  const api = useDesktopApi()
  const [draft] = useState(() => new SettingsDraft(api.saveSettings))
  useEffect(() => registerDraftFlusher(draft.flush), [draft])
  return <SettingsContext value={draft}>{children}</SettingsContext>
}

/**
 * Selects a part of the settings as the user sees them, saved or not. The component renders again only when
 * that part changes.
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

/** Changes the given settings and leaves the others as they are. */
export function useSettingsChange(): (changed: Partial<UserSettings>) => void {
  const { edit } = useSettingsDraft()
  return changed => edit(settings => ({ ...settings, ...changed }))
}
