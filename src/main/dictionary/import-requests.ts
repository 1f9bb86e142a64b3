// Words and names that the user's computer knows already, for the personal dictionary.
import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import type { SystemContacts } from '#shared/settings/schema'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import type { SettingsWriter } from './apply'

const LARGEST_DICTIONARY_FILE = 2 * 1024 * 1024
const NO_CONTACTS: SystemContacts = { enabled: false, names: [], removedNames: [], importedAt: '' }

/** Both reject where the system has no such source. */
export interface SystemWords {
  readContactNames(): Promise<string[]>
  readDictionaryWords(): Promise<string[]>
}

export function systemImportRequests(
  dialogs: Pick<Dialogs, 'open'>,
  { applySettings }: SettingsWriter,
  system: SystemWords,
): RequestHandlers {
  return {
    async importSystemContacts() {
      if (isDemoModeActive()) return broadcastSnapshot()
      const demoRevision = currentDemoRevision()
      const names = await system.readContactNames()
      return applySettings(
        stored => ({ ...stored, systemContacts: mergeContacts(stored.systemContacts, names) }),
        { demoRevision },
      )
    },

    clearSystemContacts: () => applySettings(stored => ({ ...stored, systemContacts: NO_CONTACTS })),

    async importDictionaryFile() {
      const { canceled, filePaths } = await dialogs.open(
        { filters: [{ name: 'Dictionary Files', extensions: ['txt', 'csv'] }] },
        mainState.mainWindow,
      )
      const [file] = filePaths
      if (canceled || !file) return { cancelled: true }
      if ((await stat(file)).size > LARGEST_DICTIONARY_FILE) throw new Error('file-too-large')
      return { cancelled: false, text: await readFile(file, 'utf8'), fileName: path.basename(file) }
    },

    async importSystemDictionary() {
      if (isDemoModeActive()) return { words: [] }
      const demoRevision = currentDemoRevision()
      const words = await system.readDictionaryWords()
      return { words: demoRevision === currentDemoRevision() ? words : [] }
    },
  }
}

/** Names that the user took out stay out for as long as the system's contacts have them. */
export function mergeContacts(
  stored: SystemContacts,
  imported: string[],
  now = new Date().toISOString(),
): SystemContacts {
  const removed = new Set(stored.removedNames.map(caseless))
  const known = new Set(imported.map(caseless))
  const names = imported.filter(name => !removed.has(caseless(name)))
  const isFirstImport = stored.importedAt === ''
  return {
    enabled: names.length > 0 && (isFirstImport || stored.enabled),
    names,
    removedNames: stored.removedNames.filter(name => known.has(caseless(name))),
    importedAt: names.length > 0 ? now : stored.importedAt,
  }
}

const caseless = (name: string) => name.toLocaleLowerCase()
