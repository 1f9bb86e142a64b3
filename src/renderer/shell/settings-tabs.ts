import type { ComponentType } from 'react'
import type { SettingsTabId } from '../settings/tabs'

type LoadTab = () => Promise<{ default: ComponentType }>

/** The settings tabs that exist. One more is a line here; it is loaded when it is first shown or pointed at. */
export const SETTINGS_TAB_LOADERS: Partial<Record<SettingsTabId, LoadTab>> = {
  general: async () => ({ default: (await import('../settings/general/GeneralTab')).GeneralTab }),
  account: async () => ({ default: (await import('../account/profile/AccountView')).AccountView }),
  phone: async () => ({ default: (await import('../phone-mic/PhoneTab')).PhoneTab }),
}
