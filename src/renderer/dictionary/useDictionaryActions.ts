import { useMemo } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSettingsDraft } from '../base/settings-draft/settings'
import { useToast } from '../widgets/toasts'
import type { DictionaryCollaborators } from './collaborators'
import { dictionaryActions } from './dictionary-actions'
import type { DictionaryViewStore } from './dictionary-view-state'

/** What can be done on the dictionary screen. Whatever fails says so. */
export function useDictionaryActions(store: DictionaryViewStore, run: DictionaryCollaborators['run']) {
  const api = useDesktopApi()
  const draft = useSettingsDraft()
  const toast = useToast()
  const { t } = useI18n()
  return useMemo(
    () => dictionaryActions({ api, draft, store, run, toast, t }),
    [api, draft, store, run, toast, t],
  )
}
