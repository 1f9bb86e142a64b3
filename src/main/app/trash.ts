import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import type { Feature } from '../base/feature'
import type { DatabaseStores, FallbackStores } from '../database'
import { purgeExpiredTrash, type TrashPurgeOptions } from '../database/trash-purge'
import type { SettingsStore } from '../settings/settings-store'

/** Empties the trash, once a start, of what has lain there long enough. */
export function trashFeature(
  stores: DatabaseStores | FallbackStores,
  settings: Pick<SettingsStore, 'readChosen'>,
  files: TrashPurgeOptions['files'],
): Feature {
  return {
    name: 'trash',
    start() {
      if (stores.kind === 'files') return
      purgeExpiredTrash({
        notes: stores.notes,
        history: stores.history,
        readRetentionDays: () => settings.readChosen('trashRetentionDays'),
        isDemoModeActive,
        currentDemoRevision,
        files,
      }).catch(error => console.error('[nuv] purge expired trash failed', error))
    },
  }
}
