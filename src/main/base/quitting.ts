// Whether the application is quitting. From then on, nothing may open windows, restart child processes or
// begin new work.
import { devLog } from './dev-log'
import { mainState } from './state'

export function markAppQuitting(reason: string): void {
  if (!mainState.isQuitting) devLog(`app quit flag set by ${reason}`)
  mainState.isQuitting = true
}

/**
 * Called while the user is being asked whether to quit in spite of unsaved edits. If they answer no, the quit
 * stays cancelled.
 */
export function markAppStaying(): void {
  mainState.isQuitting = false
}

export function isAppQuitting(): boolean {
  return mainState.isQuitting
}
