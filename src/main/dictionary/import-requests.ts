// Handles the pages' requests to import terms from a file or the system's dictionary, and names from its
// contacts.
import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import { decodeDictionaryFile, MAX_DICTIONARY_FILE_BYTES } from '#shared/dictionary/import'
import type { SystemContacts } from '#shared/settings/schema'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import type { SettingsWriter } from '../settings/apply'
import { mergeContacts, readSystemContactNames } from './system-contacts'
import { readSystemDictionaryWords } from './system-words'

/**
 * Clearing empties removedNames as well, so a name that the user had taken out comes in again with
 * the next import.
 */
const NO_CONTACTS: SystemContacts = { enabled: false, names: [], removedNames: [], importedAt: '' }

/**
 * Contacts go straight into the settings through applySettings. Words from a file or from the
 * system's dictionary are only returned to the page, and nothing is stored here.
 */
export function dictionaryImportRequests(
  dialogs: Pick<Dialogs, 'open'>,
  { applySettings }: Pick<SettingsWriter, 'applySettings'>,
): RequestHandlers {
  return {
    async importSystemContacts() {
      if (isDemoModeActive()) return broadcastSnapshot()
      // Must be taken before the read, which can last seconds, so that applySettings gets the
      // revision under which the request began.
      const demoRevision = currentDemoRevision()
      const names = await readSystemContactNames()
      return applySettings(
        stored => ({ ...stored, systemContacts: mergeContacts(stored.systemContacts, names) }),
        { demoRevision },
      )
    },

    clearSystemContacts: () => applySettings(stored => ({ ...stored, systemContacts: NO_CONTACTS })),

    async importDictionaryFile() {
      const { canceled, filePaths } = await dialogs.open(
        { title: mt('导入词典'), filters: [{ name: 'Dictionary files', extensions: ['txt', 'csv'] }] },
        mainState.mainWindow,
      )
      // Only the first path counts. An empty list leaves `file` undefined and is answered like a
      // cancelled dialog.
      const [file] = filePaths
      if (canceled || !file) return { cancelled: true }
      // Checked before reading, so that an oversized file is not loaded into memory. A file of
      // exactly the limit passes.
      if ((await stat(file)).size > MAX_DICTIONARY_FILE_BYTES) throw new Error('file-too-large')
      return {
        cancelled: false,
        text: decodeDictionaryFile(await readFile(file)),
        fileName: path.basename(file),
      }
    },

    async importSystemDictionary() {
      if (isDemoModeActive()) return { words: [] }
      const demoRevision = currentDemoRevision()
      const words = await readSystemDictionaryWords()
      // When the demo revision has changed during the read, the words belong to an earlier state
      // and are dropped.
      return { words: demoRevision === currentDemoRevision() ? words : [] }
    },
  }
}
