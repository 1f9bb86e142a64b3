// Notes and their folders: what the pages may do with them.
import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import type { DatabaseStores, FallbackStores } from '../database'
import { folderRequests } from './folder-requests'
import { type NoteFiles, noteRequests } from './note-requests'

export function notesFeature(stores: DatabaseStores | FallbackStores, files: NoteFiles): Feature {
  return {
    name: 'notes',
    requests: { ...noteRequests(stores, files), ...folderRequests(stores.folders) },
    messages: {
      notesShown(_page, areShown) {
        mainState.areNotesShown = areShown === true
      },
    },
  }
}
