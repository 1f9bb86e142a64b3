import { mainState } from '../../base/state'
import type { RuntimeClient } from '../../runtime/client'
import type { StopMoment } from '../stopped-dictation'

/** Whoever began to speak on the page of the notes, and has no field open there, wants a note. */
export async function isSpokenToNotes(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
  { session, destination }: StopMoment,
): Promise<boolean> {
  const { mainWindow, areNotesShown, activeTarget } = mainState
  const isPlain = !destination && session.purpose === 'dictation' && session.action === 'insert'
  if (!isPlain || !areNotesShown || !mainWindow?.isFocused()) return false
  try {
    const [takesText, target] = await Promise.all([mainWindow.page.takesText(), runtime.getActiveTarget()])
    return !takesText && target !== null && target.focusToken === activeTarget?.focusToken
  } catch (error) {
    console.warn('[nuv] where the user speaks is unknown', error)
    return false
  }
}
