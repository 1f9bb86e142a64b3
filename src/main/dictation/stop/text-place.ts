import type { InsertTargetState } from '#shared/dictation/records'
import { logWarning } from '../../base/log'
import { mainState } from '../../base/state'
import { ownWindowInFront } from '../../base/windows/focus'
import type { RuntimeClient } from '../../runtime/client'
import type { StopMoment } from '../stopped-dictation'

interface TextPlace {
  target: InsertTargetState | null
  becomesNote: boolean
}

/** The window that has the keys when the user stops, also when they began to speak in another. */
export async function findTextPlace(
  runtime: Pick<RuntimeClient, 'getActiveTarget' | 'getOutsideTarget'>,
  { dictation, session, destination, options }: StopMoment,
): Promise<TextPlace> {
  const { mainWindow, areNotesShown, activeTarget: begun } = mainState
  const unchanged = { target: begun, becomesNote: false }
  // A selection is replaced where it stands, and other features have places of their own.
  if (destination || session.purpose === 'edit-selection') return unchanged
  const own = ownWindowInFront()
  // Every text would have to wait for the answer.
  if (!own && !dictation.hasTurned) return unchanged
  try {
    const [here, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
    const hasTurned = here !== null && here.focusToken !== begun?.focusToken
    // Who only looks elsewhere when it stops by itself hasn't chosen that window.
    if (hasTurned && options.isUnasked) return unchanged
    if (takesText) return { target: here ?? begun, becomesNote: false }
    // Who has only turned to us to stop wants the text where they were before.
    if (hasTurned) return { target: (await runtime.getOutsideTarget()) ?? begun, becomesNote: false }
    // Whoever began to speak on the page of the notes, and has no field open there, wants a note.
    const becomesNote = own === mainWindow && areNotesShown && session.action === 'insert'
    return { target: begun, becomesNote }
  } catch (error) {
    logWarning('[nuv] where the user speaks is unknown', error)
    return unchanged
  }
}
