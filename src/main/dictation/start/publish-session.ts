import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import type { Dictation } from '../../base/dictation'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { NOTICE_MS, showNoticeInHud } from '../../base/notices'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { logPhase } from '../startup-record'
import type { UsableSource } from './open-capture'
import { releaseCaptureForQueuedStop } from './queued-stop'
import { isNoteEditStart, type StartOptions, wantedAction } from './start-options'

/** Called when the microphone is open: the actual session replaces the pending one in the HUD. */
export function publishSession(
  services: DictationServices,
  dictation: Dictation,
  { session, source }: { session: DictationSession; source: UsableSource },
  purpose: SessionPurpose,
  options: StartOptions,
): void {
  const active = activeSessionFor(session, source, purpose, options)
  Object.assign(mainState, { activeSession: active, pendingHudSession: null })
  if (source.kind === 'phone') {
    const { sessionId, phoneCaptureId: captureId } = active
    services.phoneMic.bindSession({ sessionId, deviceId: source.deviceId, captureId })
  } else if (source.phoneOffline) {
    const message = mt('手机麦克风未连接')
    showNoticeInHud({ kind: 'info', message }, NOTICE_MS.phoneIsAway)
  }
  void releaseCaptureForQueuedStop(services, dictation)
  Object.assign(mainState, {
    lastResult: null,
    activePartialText: null,
    activePartialRawText: null,
    retryablePolish: null,
  })
  broadcastSessionSnapshot()
  logPhase(dictation.startup, 'recording_state_broadcast', { state: active.state })
}

function activeSessionFor(
  session: DictationSession,
  source: UsableSource,
  purpose: SessionPurpose,
  options: StartOptions,
): DictationSession {
  const started: DictationSession = {
    ...session,
    captureBinding: 'bound',
    state: 'starting',
    purpose,
    // If the start came without an action, use the one that a hotkey may have chosen since, such as `note`.
    action: wantedAction(options) ?? mainState.pendingHudSession?.action ?? 'insert',
  }
  if (source.kind === 'phone') {
    started.audioSource = 'phone'
    started.phoneCaptureId ??= source.captureId
  }
  if (!isNoteEditStart(options)) return started
  const { selectedText, noteEditTarget } = options
  return {
    ...started,
    purpose: 'edit-selection',
    selectedText,
    noteEditTarget,
    selectionSource: 'note-editor',
  }
}
