import { useCallback, useEffect, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useSnapshot } from '../../base/snapshots'

export interface Trash {
  /** The notes in the trash; `null` until they are loaded. */
  notes: NoteEntry[] | null
  hasFailed: boolean
  tryAgain: () => void
  /** Removes notes from the list at once, before the trash is loaded again. */
  forget: (isGone: (note: NoteEntry) => boolean) => void
}

/**
 * The deleted notes. Snapshots don't contain them, so they are loaded when the trash is shown, and again
 * whenever the other notes change.
 */
export function useTrash(isShown: boolean, liveNotes: NoteEntry[]): Trash {
  const api = useDesktopApi()
  const count = useSnapshot(({ trashCounts }) => trashCounts.notes)
  const [notes, setNotes] = useState<NoteEntry[] | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const [attempt, setAttempt] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: reload when a note was deleted or restored
  useEffect(() => {
    if (!isShown) return
    let isLatest = true
    api.listDeletedNotes().then(
      deleted => {
        if (!isLatest) return
        setNotes(deleted)
        setFailed(false)
      },
      error => {
        console.error('[nuv-renderer] could not read the trash', error)
        if (isLatest) setFailed(true)
      },
    )
    return () => {
      isLatest = false
    }
  }, [api, isShown, liveNotes, count, attempt])

  return {
    notes,
    hasFailed,
    tryAgain: useCallback(() => setAttempt(count => count + 1), []),
    forget: useCallback(isGone => setNotes(known => known?.filter(note => !isGone(note)) ?? null), []),
  }
}
