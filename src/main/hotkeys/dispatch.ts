// What the keys do. A click on the dictation key starts, a click stops; a click during the stop gives up.
import type { ActionHotkeySlot } from '#shared/hotkeys/action-hotkeys'
import { clearShownSession } from '../base/developer-session'
import { cancelSession, startSession, stopSession } from '../base/host'
import { mainLog } from '../base/log'
import { clearLeftPendingHudSession } from '../base/pending-session'
import { liveSession, logUnlessSuperseded, queuePendingStop } from '../base/session-lifecycle'
import { mainState } from '../base/state'
import { setSessionAction } from './session-action'

export function handleDictationClick(): void {
  clearLeftPendingHudSession()
  const action = clearShownSession()
  const { pendingHudSession, startSessionPromise, stopping, cancelling } = mainState
  const session = cancelling ? null : liveSession()
  if (pendingHudSession) {
    logHotkey('dictation click → queued stop')
    queuePendingStop('click', 'hotkey-press')
  } else if (session && stopping && mainState.hasStoppedItself) {
    logHotkey('dictation click → has stopped already')
    mainState.hasStoppedItself = false
  } else if (session && stopping) {
    logHotkey('dictation click → cancel while stopping')
    cancelSession().catch(error => console.error('[nuv] cancelSession error', error))
  } else if (session) {
    logHotkey('dictation click → stop')
    stopSession('click').catch(error => logUnlessSuperseded('[nuv] stopSession error', error))
  } else if (startSessionPromise) {
    logHotkey('dictation click → ignored while starting')
  } else {
    logHotkey('dictation click → start')
    startSession('dictation', { action }).catch(error =>
      logUnlessSuperseded('[nuv] startSession error', error),
    )
  }
}

/** Says what becomes of the text, and ends the recording. */
export function handleActionHotkey(action: ActionHotkeySlot): void {
  const { activeSession, pendingHudSession, stopping } = mainState
  if (stopping) return
  if (activeSession ? activeSession.state === 'starting' : pendingHudSession) {
    setSessionAction(action)
    queuePendingStop('click', 'action-hotkey')
  } else if (activeSession?.state === 'recording') {
    setSessionAction(action)
    stopSession('click').catch(error => logUnlessSuperseded(`[nuv] ${action} stop error`, error))
  }
}

export function logHotkey(text: string): void {
  mainLog(`[nuv][hotkey] ${text} (session=${describeSession()})`)
}

function describeSession(): string {
  const { activeSession, pendingHudSession, startSessionPromise, stopping } = mainState
  if (activeSession) {
    return `${activeSession.purpose}/${activeSession.state}${stopping ? '/stopping' : ''}`
  }
  if (pendingHudSession) return 'pending-hud'
  return startSessionPromise ? 'starting' : 'idle'
}
