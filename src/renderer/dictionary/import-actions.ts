/*
 * Takes terms from typed text, a dropped or chosen file, or the system dictionary, and merges them
 * into the settings draft. The sources share one merge step, which writes the draft, reports the
 * outcome in a toast and returns whether terms were added. For text and files, that result decides
 * whether the import drawer may close.
 */
import {
  type DictionaryImport,
  decodeDictionaryFile,
  MAX_DICTIONARY_ENTRIES,
  MAX_DICTIONARY_FILE_BYTES,
  mergeDictionaryImport,
  parseDictionaryImportText,
} from '#shared/dictionary/import'
import type { DictionaryCollaborators } from './collaborators'
import { importFailure } from './import-failure'

/** Actions that import many terms at once. Terms that the dictionary already has stay as they are. */
export function importActions({ api, draft, store, toast, t }: DictionaryCollaborators) {
  // Returns true when at least one term was added. Otherwise the draft stays untouched, and the
  // toast names a full dictionary as the reason before it considers duplicates.
  const importWords = ({ words, invalidCount, duplicateCount }: DictionaryImport): boolean => {
    const merged = mergeDictionaryImport(draft.read()!.dictionary, words)
    const { entries: dictionary, added, skippedLimit } = merged
    // The parser and the merge both count what they leave out, so the toasts need the sums: 2 + 1
    // duplicates and 1 + 0 invalid terms are reported as 4 skipped.
    const duplicates = merged.skippedDuplicates + duplicateCount
    const invalid = merged.skippedInvalid + invalidCount
    const max = MAX_DICTIONARY_ENTRIES

    if (added === 0) {
      if (skippedLimit > 0) toast.show(t('已达到词典上限（{{max}} 条）', { max }))
      else toast.show(t(duplicates > 0 && invalid === 0 ? '词条已存在，无需重复导入' : '没有可导入的新词条'))
      return false
    }
    draft.edit(settings => ({ ...settings, dictionary }))
    const skipped = duplicates + invalid
    if (skippedLimit > 0) {
      toast.show(t('已导入 {{added}} 个词条，已达到上限（{{max}} 条）', { added, max }))
    } else if (skipped > 0) {
      toast.show(t('已导入 {{added}} 个词条，跳过 {{skipped}} 个重复或无效项', { added, skipped }))
    } else {
      toast.show(t('已导入 {{count}} 个词条', { count: added }))
    }
    return true
  }

  const importText = (text: string): void => {
    if (importWords(parseDictionaryImportText(text))) store.send({ type: 'importDrawer.close' })
  }

  const importFile = (text: string): void => {
    const isImported = importWords(parseDictionaryImportText(text))
    // The drawer stays open when the user has typed terms there: they still have to be imported.
    const isWritten = store.read().importDrawer?.text.trim()
    if (isImported && !isWritten) store.send({ type: 'importDrawer.close' })
  }

  const fail = (error: unknown) => toast.show(importFailure(error, t))

  return {
    importText,

    /** Imports the terms of a dropped file. Checks its size and its text, but not its name and type. */
    async importDroppedFile(file: Pick<File, 'size' | 'arrayBuffer'>): Promise<void> {
      try {
        if (file.size > MAX_DICTIONARY_FILE_BYTES) throw new Error('file-too-large')
        importFile(decodeDictionaryFile(await file.arrayBuffer()))
      } catch (error) {
        fail(error)
      }
    },

    async chooseFile(): Promise<void> {
      // The reducer changes nothing while a file is already being read or the drawer is closed. A
      // falsy result from `send` ends the call here, before the file dialog is requested.
      if (!store.send({ type: 'fileImport.begin' })) return
      try {
        const choice = await api.importDictionaryFile()
        if (!choice.cancelled) importFile(choice.text)
      } catch (error) {
        fail(error)
      } finally {
        store.send({ type: 'fileImport.end' })
      }
    },

    async importSystemDictionary(): Promise<void> {
      if (!store.send({ type: 'systemImport.begin' })) return
      try {
        const { words } = await api.importSystemDictionary()
        // These words haven't been through the text parser, so it has no counts to add.
        if (words.length > 0) importWords({ words, invalidCount: 0, duplicateCount: 0 })
        else toast.show(t('系统词典中没有找到词条'))
      } catch (error) {
        fail(error)
      } finally {
        store.send({ type: 'systemImport.end' })
      }
    },
  }
}
