import type { DesktopApi } from '#shared/desktop-api'
import type { Translate } from '#shared/i18n/translate'
import type { SettingsDraft } from '../base/settings-draft/settings-draft'
import type { oneAtATime } from '../base/useRunning'
import type { ToastControls } from '../widgets/toasts'
import type { DictionaryImportSource, DictionaryViewStore } from './dictionary-view-state'

/** With whom the actions of the dictionary screen work. */
export interface DictionaryCollaborators {
  api: Pick<
    DesktopApi,
    'importDictionaryFile' | 'importSystemDictionary' | 'importSystemContacts' | 'clearSystemContacts'
  >
  draft: Pick<SettingsDraft, 'read' | 'edit' | 'flush'>
  store: DictionaryViewStore
  run: ReturnType<typeof oneAtATime<DictionaryImportSource>>
  toast: Pick<ToastControls, 'show' | 'dismiss'>
  t: Translate
}
