import type { InsertTargetState } from '#shared/dictation/records'
import { ownWindowInFront } from '../base/windows/focus'
import type { RuntimeClient } from '../runtime/client'

export interface WritingPlace {
  target: InsertTargetState
  /** In one of our own windows: a note there takes all that another one holds. */
  isOurs: boolean
}

/** In the window in front. In one of our own the user may only be reading: then there is no such place. */
export async function findWritingPlace(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
): Promise<WritingPlace | null> {
  const own = ownWindowInFront()
  const [target, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
  return target && takesText ? { target, isOurs: own !== null } : null
}
