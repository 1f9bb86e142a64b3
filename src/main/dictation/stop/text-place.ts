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

/** Finds the window for the text: the one that is focused at the stop, not the one at the start. */
export async function findTextPlace(
  runtime: Pick<RuntimeClient, 'getActiveTarget' | 'getOutsideTarget'>,
  { dictation, session, destination, options }: StopMoment,
): Promise<TextPlace> {
  const { mainWindow, areNotesShown, activeTarget: begun } = mainState
  const unchanged = { target: begun, becomesNote: false }
  // Don't look for another window if the text replaces a selected one, or if a feature takes it.
  if (destination || session.purpose === 'edit-selection') return unchanged
  const own = ownWindowInFront()
  // Don't ask the runtime program for the window if the focus hasn't changed: that would delay every text.
  if (!own && !dictation.hasSwitchedWindow) return unchanged
  try {
    const [here, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
    const hasSwitchedWindow = here !== null && here.focusToken !== begun?.focusToken
    // Ignore the new window if the dictation has stopped by itself: the user hasn't chosen it for the text.
    if (hasSwitchedWindow && options.isAutomatic) return unchanged
    if (takesText) return { target: here ?? begun, becomesNote: false }
    // The user has changed to a window of Nuvra in which no text field has the focus, probably just to stop
    // the dictation. The text goes to the window that they used before.
    if (hasSwitchedWindow) return { target: (await runtime.getOutsideTarget()) ?? begun, becomesNote: false }
    // The user has been in Nuvra since the start. While the notes are shown and no text field has the focus,
    // the text becomes a note.
    const becomesNote = own === mainWindow && areNotesShown && session.action === 'insert'
    return { target: begun, becomesNote }
  } catch (error) {
    logWarning('[nuv] focused window not found; inserting where the dictation started', error)
    return unchanged
  }
}
