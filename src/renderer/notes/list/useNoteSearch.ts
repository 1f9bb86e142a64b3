import { useDeferredValue, useEffect, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'

export interface NoteSearch {
  query: string
  /** Ids of the found notes. `null` when the search has failed: the list then searches its own texts. */
  matchSessionIds: ReadonlySet<string> | null
}

const NO_SEARCH: NoteSearch = { query: '', matchSessionIds: null }

/**
 * The last search that the main process has answered. Until the next answer the list stays as it is:
 * searching thousands of texts in the page would delay typing.
 */
export function useNoteSearch(typed: string, view: 'notes' | 'trash', notes: NoteEntry[]): NoteSearch {
  const api = useDesktopApi()
  const query = useDeferredValue(typed).trim()
  const [answered, setAnswered] = useState(NO_SEARCH)

  // biome-ignore lint/correctness/useExhaustiveDependencies: searches again when notes have changed
  useEffect(() => {
    if (!query) {
      setAnswered(NO_SEARCH)
      return
    }
    let isLatest = true
    const answer = (matchSessionIds: NoteSearch['matchSessionIds']) => {
      if (isLatest) setAnswered({ query, matchSessionIds })
    }
    api.searchNotes({ query, includeTrash: view === 'trash' }).then(
      ({ sessionIds }) => answer(new Set(sessionIds)),
      () => answer(null),
    )
    return () => {
      isLatest = false
    }
  }, [api, query, view, notes])

  return query ? answered : NO_SEARCH
}
