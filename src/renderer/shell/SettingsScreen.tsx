import { lazy } from 'react'
import { loadedCode } from '../base/loaded-code'
import { SettingsView } from '../settings/SettingsView'
import { SETTINGS_TABS } from '../settings/tabs'
import { SETTINGS_TAB_LOADERS } from './settings-tabs'

const PANELS = SETTINGS_TABS.flatMap(tab => {
  const load = SETTINGS_TAB_LOADERS[tab.id]
  if (!load) return []
  return { ...tab, Panel: lazy(loadedCode(load)), prefetch: () => void load().catch(() => {}) }
})

/** The settings with the tabs of all features. */
export function SettingsScreen() {
  return <SettingsView panels={PANELS} />
}
