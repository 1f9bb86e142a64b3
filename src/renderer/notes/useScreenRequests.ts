import { useEffect, useEffectEvent, useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useCreationRequests, useIsViewShown } from '../base/view-state'
import { type NotesPageStore, notesViewOf } from './page-state'
import type { NotesActions } from './useNotesActions'

interface ScreenRequests {
  store: NotesPageStore
  actions: Pick<NotesActions, 'open' | 'close' | 'create'>
  liveNotes: NoteEntry[]
  lastOpenId: string | null
}

/**
 * Handles requests from elsewhere: to create a note, to open a certain one, or to switch between the list and
 * the last open note.
 */
export function useScreenRequests({ store, actions, liveNotes, lastOpenId }: ScreenRequests): void {
  const api = useDesktopApi()
  const isShown = useIsViewShown()

  const creationRequests = useCreationRequests()
  const [handled, setHandled] = useState(creationRequests)
  const create = useEffectEvent(actions.create)
  useEffect(() => {
    if (creationRequests === handled) return
    setHandled(creationRequests)
    void create()
  }, [creationRequests, handled])

  // The note that another window wants to open. Right after a start it may not have arrived yet.
  const [wantedId, setWantedId] = useState<string | null>(null)
  const isWantedHere = wantedId !== null && liveNotes.some(({ sessionId }) => sessionId === wantedId)
  const openWanted = useEffectEvent(() => {
    if (notesViewOf(store.read()) === 'trash') store.send({ type: 'folder.set', folderFilter: 'all' })
    actions.open(wantedId!)
    setWantedId(null)
  })
  useEffect(() => api.onOpenNote(setWantedId), [api])
  useEffect(() => {
    if (isWantedHere) openWanted()
  }, [isWantedHere])

  const carryOut = useEffectEvent((command: string) => {
    if (command !== 'notes:toggle-sidebar' || !isShown) return
    if (store.read().surface.mode === 'editor') actions.close()
    else if (lastOpenId) actions.open(lastOpenId)
  })
  useEffect(() => api.onMenuCommand(command => carryOut(command)), [api])
}
