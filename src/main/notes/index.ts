// Answers the requests of pages about notes and their folders.
import type { Power } from '#desktop/contract'
import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import type { DatabaseStores, FallbackStores } from '../database'
import { folderRequests } from './folder-requests'
import { type NoteFiles, noteRequests } from './note-requests'
import { UnsavedTexts } from './unsaved-texts'

export function notesFeature(
  stores: DatabaseStores | FallbackStores,
  files: NoteFiles,
  power: Pick<Power, 'holdSession'>,
): Feature {
  return {
    name: 'notes',
    requests: { ...noteRequests(stores, files, new UnsavedTexts(power)), ...folderRequests(stores.folders) },
    messages: {
      notesShown(_page, areShown) {
        mainState.areNotesShown = areShown === true
      },
    },
  }
}
