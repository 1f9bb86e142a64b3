import { ViewCode } from '../base/LoadedView'
import { SettingsView } from '../settings/SettingsView'
import { SETTINGS_TABS } from './settings-tabs'

const PANELS = SETTINGS_TABS.map(({ load, ...tab }) => ({ ...tab, code: new ViewCode(load) }))

/** The settings with the tabs of all features. */
function SettingsScreen() {
  return <SettingsView panels={PANELS} />
}

/** Loads the settings together with the code of their first tab, so that both appear at the same time. */
export async function loadSettingsScreen() {
  await PANELS[0]!.code.load()
  return { default: SettingsScreen }
}
