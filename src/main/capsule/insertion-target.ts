import type { InsertTargetState } from '#shared/dictation/records'
import { ownWindowInFront } from '../base/windows/focus'
import type { RuntimeClient } from '../runtime/client'

export interface InsertionTarget {
  target: InsertTargetState
  /** True when the field is in a window of the application: a note keeps its formatting and files there. */
  isOurs: boolean
}

/**
 * Finds the focused field, for inserting a note. `null` when there is none, as when the user only reads in a
 * window of the application. In other applications, `isEditable` says whether the target takes text.
 */
export async function findInsertionTarget(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
): Promise<InsertionTarget | null> {
  const own = ownWindowInFront()
  const [target, takesText] = await Promise.all([runtime.getActiveTarget(), own?.page.takesText() ?? true])
  return target && takesText ? { target, isOurs: own !== null } : null
}
