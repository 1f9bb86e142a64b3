import type { InsertTargetState } from '#shared/dictation/records'
import { ownWindowInFront } from '../base/windows/focus'
import type { RuntimeClient } from '../runtime/client'

export interface InsertionTarget {
  target: InsertTargetState
  /** True when the field is in a window of the application: a note keeps its formatting and files there. */
  isOurs: boolean
}

/**
 * Finds the field that a note can be inserted into, in the focused window. `null` when there is none, as when
 * the user only reads in a window of the application.
 */
export async function findInsertionTarget(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
): Promise<InsertionTarget | null> {
  const own = ownWindowInFront()
  const [target, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
  return target && takesText ? { target, isOurs: own !== null } : null
}
