import { useDeferredValue, useEffect, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'

export interface NoteSearch {
  query: string
  /** Null when the search has failed: then the list looks through its own texts. */
  matchSessionIds: ReadonlySet<string> | null
}

const NO_SEARCH: NoteSearch = { query: '', matchSessionIds: null }

/**
 * The newest search that was answered. Until the next answer the list stays as it was: looking through thousands of
 * texts here meanwhile would hold up the user's typing.
 */
export function useNoteSearch(typed: string, view: 'notes' | 'trash', notes: NoteEntry[]): NoteSearch {
  const api = useDesktopApi()
  const query = useDeferredValue(typed).trim()
  const [answered, setAnswered] = useState(NO_SEARCH)

  // biome-ignore lint/correctness/useExhaustiveDependencies: notes that have changed may be found by other words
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
