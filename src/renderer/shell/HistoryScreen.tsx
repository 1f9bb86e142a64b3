import { lazy } from 'react'
import { loadedCode } from '../base/loaded-code'
import { HistoryView } from '../history/HistoryView'

const ReplayDialog = lazy(
  loadedCode(async () => ({ default: (await import('../dev/asr-replay-dialog')).AsrReplayDialog })),
)

/** The history, with the dialog in which developers replay its recordings. */
export function HistoryScreen() {
  return <HistoryView ReplayDialog={ReplayDialog} />
}
