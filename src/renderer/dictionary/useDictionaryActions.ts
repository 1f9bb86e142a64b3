/*
 * Gathers the desktop API, settings draft, toasts and translation from their hooks and binds them
 * to the caller's view store.
 */
import { useMemo } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSettingsDraft } from '../base/settings-draft/settings'
import { useToast } from '../widgets/toasts'
import { type DictionaryActions, dictionaryActions } from './dictionary-actions'
import type { DictionaryViewStore } from './dictionary-view-state'

/** Returns the actions of the dictionary screen. They show their errors as toasts. */
export function useDictionaryActions(store: DictionaryViewStore): DictionaryActions {
  const api = useDesktopApi()
  const draft = useSettingsDraft()
  const toast = useToast()
  const { t } = useI18n()
  // The actions keep their identity until one of these five values changes, so components can use
  // them as stable props or dependencies.
  return useMemo(() => dictionaryActions({ api, draft, store, toast, t }), [api, draft, store, toast, t])
}
