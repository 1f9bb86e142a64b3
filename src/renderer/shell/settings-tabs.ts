import type { ComponentType } from 'react'
import type { SettingsTabId } from '../settings/tabs'

type LoadTab = () => Promise<{ default: ComponentType }>

/** The settings tabs that exist. One more is a line here; it is loaded when it is first shown or pointed at. */
export const SETTINGS_TAB_LOADERS: Partial<Record<SettingsTabId, LoadTab>> = {
  general: async () => ({ default: (await import('../settings/general/GeneralTab')).GeneralTab }),
  account: async () => ({ default: (await import('../account/profile/AccountView')).AccountView }),
  speech: async () => ({ default: (await import('../settings/speech/SpeechTab')).SpeechTab }),
  phone: async () => ({ default: (await import('../phone-mic/PhoneTab')).PhoneTab }),
  appearance: async () => ({
    default: (await import('../settings/appearance/AppearanceTab')).AppearanceTab,
  }),
  dealer: async () => ({ default: (await import('../dealer/settings/DealerTab')).DealerTab }),
  storage: async () => ({ default: (await import('../settings/storage/StorageTab')).StorageTab }),
  'ai-notes': async () => ({ default: (await import('../notes/settings/AiNotesTab')).AiNotesTab }),
  about: async () => ({ default: (await import('../updates/about/AboutTab')).AboutTab }),
}
