import type { Feature } from '../base/feature'
import type { DatabaseStores, FallbackStores } from '../database'
import { purgeExpiredTrash, type TrashPurgeOptions } from '../notes/trash-purge'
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
        stores,
        readRetentionDays: () => settings.readChosen('trashRetentionDays'),
        files,
      }).catch(error => console.error('[nuv] purge expired trash failed', error))
    },
  }
}
