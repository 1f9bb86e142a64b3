import type { InsertTargetState } from '#shared/dictation/records'
import { ownWindowInFront } from '../base/windows/focus'
import type { RuntimeClient } from '../runtime/client'

/** The window in front. It can be one of our own, where the user may write or only read: then there is no such place. */
export async function findWritingPlace(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
): Promise<InsertTargetState | null> {
  const own = ownWindowInFront()
  const [target, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
  return takesText ? target : null
}
