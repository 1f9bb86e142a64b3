// While a dictation runs, Escape gives it up, whichever modifiers are still held.
import { getDesktop } from '../base/desktop'
import { devLog } from '../base/dev-log'
import { cancelSession } from '../base/host'
import { mainState } from '../base/state'

export const ESCAPE_ACCELERATORS: readonly string[] = [
  'Escape',
  'CommandOrControl+Escape',
  'Alt+Escape',
  'Shift+Escape',
  'CommandOrControl+Alt+Escape',
  'CommandOrControl+Shift+Escape',
  'Alt+Shift+Escape',
  'CommandOrControl+Alt+Shift+Escape',
]

export function registerEscapeCancel(): void {
  if (mainState.escCancelRegistered) return
  const { shortcuts } = getDesktop()
  const accepted = ESCAPE_ACCELERATORS.filter(accelerator => {
    try {
      return shortcuts.register(accelerator, cancelByKey)
    } catch (error) {
      devLog(`escape-cancel register failed for ${accelerator}`, error)
      return false
    }
  })
  mainState.escCancelRegistered = accepted.length > 0
}

export function unregisterEscapeCancel(): void {
  if (!mainState.escCancelRegistered) return
  const { shortcuts } = getDesktop()
  for (const accelerator of ESCAPE_ACCELERATORS) shortcuts.unregister(accelerator)
  mainState.escCancelRegistered = false
}

function cancelByKey(): void {
  if (!mainState.activeSession && !mainState.pendingHudSession) return
  cancelSession().catch(error => console.error('[nuv] cancelSession error', error))
}
