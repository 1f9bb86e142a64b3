import type { DesktopApi } from '#shared/desktop-api'
import type { Translate } from '#shared/i18n/translate'
import type { SettingsDraft } from '../base/settings-draft/settings-draft'
import type { ToastControls } from '../widgets/toasts'
import type { DictionaryViewStore } from './dictionary-view-state'

/** What the actions of the dictionary screen use: requests, settings, the page's state, toasts, texts. */
export interface DictionaryCollaborators {
  api: Pick<
    DesktopApi,
    'importDictionaryFile' | 'importSystemDictionary' | 'importSystemContacts' | 'clearSystemContacts'
  >
  draft: Pick<SettingsDraft, 'read' | 'edit' | 'flush'>
  store: DictionaryViewStore
  toast: Pick<ToastControls, 'show' | 'dismiss'>
  t: Translate
}
