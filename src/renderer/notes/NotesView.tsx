import { Activity, type FocusEvent, lazy, type ReactNode, Suspense, useEffect, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { loadedCode } from '../base/loaded-code'
import { useSnapshot } from '../base/snapshots'
import { useReducerStore } from '../base/useReducerStore'
import { useIsViewShown } from '../base/view-state'
import { ConfirmDialog } from '../widgets/ConfirmDialog'
import { ContextMenu } from '../widgets/ContextMenu'
import { Spinner } from '../widgets/Spinner'
import { useContextMenu } from '../widgets/useContextMenu'
import { KeptEditors } from './editor/kept-editors'
import { questionOf } from './list/confirm-questions'
import { FolderNameDialog } from './list/FolderNameDialog'
import { NotesList } from './list/NotesList'
import { useTrash } from './list/useTrash'
import { initialNotesPageState, notesPageReducer, notesViewOf } from './page-state'
import { useSaveProblems } from './saving/useSaveProblems'
import { useNotesActions } from './useNotesActions'
import { useScreenRequests } from './useScreenRequests'
import './NotesView.css'

const loadNotePage = loadedCode(() => import('./page/NotePage'))
const NotePage = lazy(loadNotePage)
const PREFETCH_DELAY_MS = 2000

interface NotesViewProps {
  /** The introduction for new users, shown below the list while they have no notes of their own. */
  welcome: ReactNode
}

/** The notes screen: the list of notes, or the open note. */
export function NotesView(props: NotesViewProps) {
  // Demo mode has notes of its own: reset the whole screen when it starts or ends.
  const workspace = useSnapshot(({ demoMode }) => demoMode.revision)
  return <NotesScreen key={workspace} {...props} />
}

function NotesScreen({ welcome }: NotesViewProps) {
  const { t } = useI18n()
  const [state, store] = useReducerStore(initialNotesPageState, notesPageReducer)
  const [editors] = useState(() => new KeptEditors())
  const liveNotes = useSnapshot(({ notes }) => notes)
  const folders = useSnapshot(snapshot => snapshot.folders)
  const isShown = useIsViewShown()
  const view = notesViewOf(state)
  const trash = useTrash(isShown && view === 'trash', liveNotes)
  const notes = view === 'trash' ? trash.notes : liveNotes
  const actions = useNotesActions(store, trash.forget)

  const { surface, confirm } = state
  const openId = surface.mode === 'editor' ? surface.sessionId : null
  const openNote = openId && notes?.find(({ sessionId }) => sessionId === openId)
  const [lastOpenId, setLastOpenId] = useState(openId)
  if (openId && openId !== lastOpenId) setLastOpenId(openId)

  const api = useDesktopApi()
  useEffect(() => {
    api.notesShown(isShown)
    return () => api.notesShown(false)
  }, [api, isShown])
  useSaveProblems()
  useScreenRequests({ store, actions, liveNotes, lastOpenId })
  useEffect(() => {
    if (notes) store.send({ type: 'surface.reconcile', validIds: new Set(notes.map(note => note.sessionId)) })
  }, [store, notes])
  useEffect(prefetchNotePage, [])

  const menu = useContextMenu()

  return (
    <section className="notes" aria-label={t('笔记')} tabIndex={-1} onFocus={handFocusToList}>
      <Activity mode={openNote ? 'hidden' : 'visible'}>
        <NotesList {...{ state, store, notes, folders, trash, lastOpenId, actions, menu, welcome }} />
      </Activity>
      {openNote && (
        <Suspense fallback={<Loading />}>
          <NotePage note={openNote} {...{ view, store, actions, editors }} />
        </Suspense>
      )}
      <ContextMenu state={menu.state} onClose={menu.close} />
      <FolderNameDialog
        dialog={state.folderDialog}
        onSubmit={actions.submitFolderName}
        onClose={() => store.send({ type: 'folderDialog.close' })}
      />
      <ConfirmDialog
        question={confirm.phase === 'closed' ? null : questionOf(confirm.action, t)}
        isSubmitting={confirm.phase === 'submitting'}
        onConfirm={actions.submitConfirm}
        onCancel={() => store.send({ type: 'confirm.cancel' })}
      />
    </section>
  )
}

function Loading() {
  return (
    <div className="notes__loading" role="status">
      <Spinner />
    </div>
  )
}

/** Moves the focus from the whole screen to the list: a closed dialog puts it there if its opener is gone. */
function handFocusToList({ target, currentTarget }: FocusEvent) {
  if (target === currentTarget)
    currentTarget.querySelector<HTMLElement>('.list-screen__rows')?.focus({ preventScroll: true })
}

/** Loads the editor's code in idle time: neither the start nor the first opened note waits for it. */
function prefetchNotePage(): () => void {
  const prefetch = () => void loadNotePage().catch(() => {})
  const timer = setTimeout(() => requestIdleCallback(prefetch), PREFETCH_DELAY_MS)
  return () => clearTimeout(timer)
}
