import { useEffect, useMemo } from 'react'
import type { ReleaseNote } from '#shared/updates/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useReducerStore } from '../../base/useReducerStore'
import { releaseNotesReducer } from './release-notes-state'

/** Loads the list of versions and the notes of one. Others are loaded when the user selects them. */
export function useReleaseNotes(initialVersion: string) {
  const api = useDesktopApi()
  const [state, store] = useReducerStore(
    () => ({ version: initialVersion, index: null, notes: {} }),
    releaseNotesReducer,
  )

  const actions = useMemo(() => {
    const loadIndex = async () => {
      if (store.read().index) return
      const index = await api.getReleaseNoteIndex().catch(() => null)
      if (index) store.send({ type: 'index.loaded', index })
    }
    const loadNote = async () => {
      const { version } = store.read()
      if (!store.send({ type: 'note.load', version })) return
      const note = await api.getReleaseNote(version).catch(() => null)
      store.send({ type: 'note.loaded', version, note })
    }
    return {
      load() {
        void loadIndex()
        void loadNote()
      },
      select(version: string) {
        store.send({ type: 'version.select', version })
        void loadNote()
      },
      /** Hides a cover picture of release notes that could not be loaded, until the dialog opens again. */
      hideCover(note: ReleaseNote) {
        store.send({ type: 'note.loaded', version: note.version, note: { ...note, coverUrl: null } })
      },
    }
  }, [api, store])

  const { load } = actions
  useEffect(load, [load])
  return { ...state, ...actions }
}
