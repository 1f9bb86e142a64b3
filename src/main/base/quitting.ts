// Whether the application is quitting. From then on, nothing may open windows, restart child processes or
// begin new work.
import { devLog } from './dev-log'
import { mainState } from './state'

export function markAppQuitting(reason: string): void {
  if (!mainState.isQuitting) devLog(`app quit flag set by ${reason}`)
  mainState.isQuitting = true
}

/**
 * Withdraws `markAppQuitting` while the user is being asked whether unsaved edits may be lost: the
 * application goes on until they agree.
 */
export function markAppStaying(): void {
  mainState.isQuitting = false
}

export function isAppQuitting(): boolean {
  return mainState.isQuitting
}
