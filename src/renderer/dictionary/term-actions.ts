/*
 * Adds, removes, switches and renames single dictionary terms in the settings draft. Terms are
 * found by a key derived from their spelling, not by position, and the list is read anew for each
 * step, so a delayed undo works on the current terms. The view store is told alongside the draft:
 * it ends row edits, resets filters and highlights the term concerned.
 */
import { MAX_DICTIONARY_ENTRIES, newDictionaryEntry } from '#shared/dictionary/import'
import { dictionaryTermKey, validateDictionaryTerm } from '#shared/dictionary/terms'
import type { UserDictionary, UserDictionaryEntry } from '#shared/settings/schema'
import type { DictionaryCollaborators } from './collaborators'

const UNDO_MS = 5000

const keyOf = ({ canonical }: UserDictionaryEntry) => dictionaryTermKey(canonical)

/** Actions for single terms. They start from the current dictionary: synchronisation changes it, too. */
export function termActions({ draft, store, toast, t }: Omit<DictionaryCollaborators, 'api'>) {
  const readTerms = () => draft.read()!.dictionary
  const setTerms = (dictionary: UserDictionary) => draft.edit(settings => ({ ...settings, dictionary }))
  const findTerm = (key: string) => readTerms().find(entry => keyOf(entry) === key)
  // `updatedAt` is spread last, so the time of this change replaces the old one. An unknown key
  // leaves the entries as they are.
  const changeTerm = (key: string, change: Partial<UserDictionaryEntry>) => {
    const updatedAt = new Date().toISOString()
    setTerms(readTerms().map(entry => (keyOf(entry) === key ? { ...entry, ...change, updatedAt } : entry)))
  }
  // Undo passes a key instead of a term, so this relies on `dictionaryTermKey` leaving a key
  // unchanged.
  const flash = (term: string) => store.send({ type: 'highlight.flash', key: dictionaryTermKey(term) })
  const leaveDisabledTerms = () =>
    store.read().filter === 'disabled' && store.send({ type: 'filter.select', filter: 'all' })

  const refuse = (reason: string) => {
    toast.show(reason)
    return false
  }
  const refuseAtLimit = () => refuse(t('已达到词典上限（{{max}} 条）', { max: MAX_DICTIONARY_ENTRIES }))

  return {
    /**
     * Adds a term, or enables it again. Returns false when the text can't become a term or the dictionary is
     * full, and true also when the dictionary already has the term.
     */
    add(text: string, { clearSearch = false } = {}): boolean {
      if (!text.trim()) return false
      if (text.includes('=>')) return refuse(t('直接输入正确词条，无需使用「=>」'))
      const word = validateDictionaryTerm(text)
      if (!word) return refuse(t('词条不能为空或包含非法字符'))
      const key = dictionaryTermKey(word)
      const known = findTerm(key)
      // The limit applies to new terms only: a known one can be enabled again in a full
      // dictionary.
      if (!known && readTerms().length >= MAX_DICTIONARY_ENTRIES) return refuseAtLimit()

      if (!known) {
        setTerms([newDictionaryEntry(word), ...readTerms()])
        leaveDisabledTerms()
      } else if (known.enabled && known.canonical === word) {
        leaveDisabledTerms()
        toast.show(t('「{{word}}」已在词典中', { word }))
      } else {
        changeTerm(key, { alias: null, canonical: word, enabled: true, source: 'manual' })
        // `known` is the entry from before the change, so a mere change of spelling shows no
        // toast.
        if (!known.enabled) toast.show(t('已重新启用「{{word}}」', { word }))
      }
      flash(word)
      if (clearSearch) store.send({ type: 'search.input', query: '' })
      return true
    },

    remove(key: string): void {
      const entry = findTerm(key)
      if (!entry) return
      const place = readTerms().indexOf(entry)
      store.send({ type: 'rowEdit.cancelIf', key })
      setTerms(readTerms().filter(other => other !== entry))

      // Runs on a click, when `toastId` has been assigned. If the term was added again in the
      // meantime, restoring it would create a duplicate, so undo stops.
      const undo = () => {
        toast.dismiss(toastId)
        if (findTerm(key)) return
        if (readTerms().length >= MAX_DICTIONARY_ENTRIES) return void refuseAtLimit()
        // `toSpliced` limits the index to the list's length: a term removed from place 5 goes to
        // the end if only 3 terms are left.
        setTerms(readTerms().toSpliced(place, 0, entry))
        flash(key)
      }
      const toastId = toast.show(t('已删除「{{word}}」', { word: entry.canonical }), {
        autoDismissMs: UNDO_MS,
        action: { label: t('撤销'), onClick: undo },
      })
    },

    toggle: (key: string, enabled: boolean): void => changeTerm(key, { enabled }),

    /** Saves an edited term. Enter and the loss of focus may both call this: the second call does nothing. */
    saveEdit(key: string): void {
      const { rowEdit } = store.read()
      if (rowEdit?.key !== key) return
      // Ends the edit before the checks, so the editor closes even if the text is refused. The
      // local `rowEdit` still holds the text.
      store.send({ type: 'rowEdit.finish' })
      const entry = findTerm(key)
      if (!entry) return
      const word = validateDictionaryTerm(rowEdit.value)
      if (!word) return void refuse(t('词条不能为空或包含非法字符'))
      if (word === entry.canonical) return
      const newKey = dictionaryTermKey(word)
      // An unchanged key means that only the spelling differs, so the term found would be this
      // one.
      if (newKey !== key && findTerm(newKey)) return void refuse(t('词条已存在'))
      changeTerm(key, { canonical: word })
      flash(word)
    },
  }
}
