import type { DictationSession, SessionPurpose } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { showNoticeInHud } from '../../base/notices'
import { replacePendingHudSession } from '../../base/pending-session'
import { isSessionTokenCurrent } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import type { UsableSource } from './open-capture'
import { isCaptureReleasedEarly, releaseCaptureForQueuedStop } from './queued-stop'
import type { StartAttempt } from './start-attempt'
import { isNoteEditStart, type StartOptions, wantedAction } from './start-options'
import { logStartupWaterfall } from './startup-record'

const PHONE_FALL_BACK_NOTICE_MS = 2_500

/** The microphone is open: the pending session of the HUD gives way to the real one. */
export function publishSession(
  services: DictationServices,
  { startup }: StartAttempt,
  { session, source }: { session: DictationSession; source: UsableSource },
  purpose: SessionPurpose,
  options: StartOptions,
): void {
  const active = activeSessionFor(session, source, purpose, options)
  replacePendingHudSession(active)
  if (source.kind === 'phone') {
    const { sessionId, phoneCaptureId: captureId } = active
    services.phoneMic.bindSession({ sessionId, deviceId: source.deviceId, captureId })
  } else if (source.phoneOffline) {
    const message = mt('手机麦克风未连接')
    showNoticeInHud({ kind: 'info', message }, PHONE_FALL_BACK_NOTICE_MS)
  }
  void releaseCaptureForQueuedStop(services)
  Object.assign(mainState, {
    lastResult: null,
    activePartialText: null,
    activePartialRawText: null,
    retryablePolish: null,
  })
  broadcastSessionSnapshot()
  startup.recordingStateBroadcastAt = Date.now()
  logStartupWaterfall(startup, 'recording_state_broadcast', { state: active.state })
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
    // An action hotkey may have been pressed already.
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

/**
 * The computer may fall silent only after the microphone has opened. The mute belongs to this dictation as long as
 * that listens; a mute that comes later is undone.
 */
export async function adoptPendingMute(attempt: StartAttempt, sessionId: string): Promise<void> {
  const mute = await attempt.pendingMute
  // A start that failed gives back what it holds.
  if (!mute || attempt.signal.aborted) return
  const { activeSession, activeSystemAudioMute } = mainState
  const isListening =
    activeSession?.sessionId === sessionId &&
    (activeSession.state === 'starting' || activeSession.state === 'recording') &&
    !isCaptureReleasedEarly(sessionId)
  if (isListening && isSessionTokenCurrent(attempt.token) && !activeSystemAudioMute) {
    mainState.activeSystemAudioMute = mute
    return
  }
  await releaseActiveSystemAudioMute(mute).catch(error =>
    console.warn('[nuv] system mute after capture start failed', error),
  )
}
