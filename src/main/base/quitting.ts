// A quit that has begun: nothing may make windows, restart children or begin work any more.
import { devLog } from './dev-log'

let isQuitting = false

export function markAppQuitting(reason: string): void {
  if (!isQuitting) devLog(`app quit flag set by ${reason}`)
  isQuitting = true
}

export function isAppQuitting(): boolean {
  return isQuitting
}
