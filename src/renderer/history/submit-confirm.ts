import type { DesktopApi } from '#shared/desktop-api'
import type { HistoryConfirmAction, HistoryPageStore } from './page-state'

type Api = Pick<DesktopApi, 'deleteHistory' | 'deleteRecording' | 'convertToNote'>

/** Runs the action that the user has confirmed. The dialog closes even if it fails. */
export async function submitHistoryConfirm(api: Api, store: HistoryPageStore): Promise<void> {
  if (!store.send({ type: 'confirm.submit' })) return
  const { confirm } = store.read()
  try {
    if (confirm.phase !== 'submitting') return
    await carryOut(confirm.action, api)
    if (confirm.action.kind === 'delete_selected') store.send({ type: 'selection.clear' })
  } finally {
    store.send({ type: 'confirm.finish' })
  }
}

async function carryOut(action: HistoryConfirmAction, api: Api): Promise<void> {
  switch (action.kind) {
    case 'delete_entry':
      await api.deleteHistory(action.entry.sessionId)
      return
    case 'delete_recording':
      await api.deleteRecording(action.entry.sessionId)
      return
    case 'delete_selected':
      // Deletes all selected dictations at the same time, so that one new snapshot serves all deletions. One
      // after the other, each would render a list of thousands again.
      await Promise.all(action.ids.map(sessionId => api.deleteHistory(sessionId)))
      return
    case 'convert_to_note':
      await api.convertToNote(action.entry.sessionId)
  }
}
