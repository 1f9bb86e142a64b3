/*
 * Gives a component one settings draft for its lifetime, has it flushed with the other drafts
 * while mounted, and renders again when it changes.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { DesktopApi } from '#shared/desktop-api'
import type { UserSettings } from '#shared/settings/schema'
import { registerDraftFlusher } from '../bridge/draft-flushers'
import { SettingsDraft } from './settings-draft'

/** The window's draft, and what stands in it now. */
export function useSettingsDraft(
  api: Pick<DesktopApi, 'saveSettings'>,
): [SettingsDraft, UserSettings | null] {
  const [draft] = useState(() => new SettingsDraft(api.saveSettings))
  useEffect(() => registerDraftFlusher(draft.flush), [draft])
  // Both are arrow functions in fields, so they keep `this` and don't cause a new subscription on
  // each render.
  return [draft, useSyncExternalStore(draft.subscribe, draft.read)]
}
