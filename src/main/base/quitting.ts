// A quit that has begun: nothing may make windows, restart children or begin work any more.
import { devLog } from './dev-log'
import { mainState } from './state'

export function markAppQuitting(reason: string): void {
  if (!mainState.isQuitting) devLog(`app quit flag set by ${reason}`)
  mainState.isQuitting = true
}

/** For as long as nobody knows whether the quit goes on, and when it doesn't. */
export function markAppStaying(): void {
  mainState.isQuitting = false
}

export function isAppQuitting(): boolean {
  return mainState.isQuitting
}
