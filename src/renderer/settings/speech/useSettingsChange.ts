import type { UserSettings } from '#shared/settings/schema'
import { useSettingsDraft } from '../../base/settings-draft/settings'

/** Replaces some of the settings and leaves the others. */
export function useSettingsChange(): (changed: Partial<UserSettings>) => void {
  const { edit } = useSettingsDraft()
  return changed => edit(settings => ({ ...settings, ...changed }))
}
