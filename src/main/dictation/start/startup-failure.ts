// A dictation whose speech stream never came about ends here, with a notice.
import type { ClassifiedError } from '#shared/errors/classify'
import { classifyWsClose } from '../../base/errors'
import { mt } from '../../base/language'
import { mainLog } from '../../base/log'
import { showNoticeInHud } from '../../base/notices'
import { clearPendingHudSession } from '../../base/pending-session'
import { advanceSessionLifecycle } from '../../base/session-lifecycle'
import { mainState } from '../../base/state'
import type { WireEvents } from '../../runtime/wire-events'
import { clearActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { releaseActiveSystemAudioMute } from '../sound/system-audio-mute'
import { endAbandonedCapture } from './abandoned-capture'
import { forgetStartup, markStartupFailed, type StartupFailureStage } from './startup-record'

const STARTUP_GIVE_UP_MS = 10_000

let startupGiveUpTimer: NodeJS.Timeout | undefined

/** False when this session isn't starting any more. */
export function failSessionStartup(
  services: DictationServices,
  sessionId: string,
  stage: StartupFailureStage,
  notice: ClassifiedError,
): boolean {
  const { activeSession, stopping, startupTelemetry } = mainState
  if (stopping || activeSession?.sessionId !== sessionId || activeSession.state !== 'starting') return false
  // The start may still be on its way: it sees that it is over.
  advanceSessionLifecycle()
  markStartupFailed(services.telemetry, startupTelemetry.get(sessionId), stage)
  forgetStartup(sessionId)

  clearPendingHudSession()
  clearActiveSession()
  endAbandonedCapture(services, { session: activeSession, spokenText: '' }, notice).catch(error =>
    console.warn('[nuv] cancel failed after startup failure', error),
  )
  releaseActiveSystemAudioMute().catch(error =>
    console.warn('[nuv] dispose system audio mute failed after startup failure', error),
  )
  showNoticeInHud({ kind: 'error', ...notice })
  return true
}

export function failStartupOnWsClose(services: DictationServices, close: WireEvents['ws-close']): boolean {
  return failSessionStartup(services, close.sessionId, startupWsCloseStage(close), classifyWsClose(close))
}

export function startupWsCloseStage({
  code,
  reason,
}: Pick<WireEvents['ws-close'], 'code' | 'reason'>): StartupFailureStage {
  if (reason === 'protocol_error') return 'start_frame'
  return reason === 'connection_error' || reason === 'connection_lost' || code === 0
    ? 'ws_connect'
    : 'runtime'
}

/** One timer for all: only the newest start can hang. */
export function armStartupGiveUpTimer(services: DictationServices, sessionId: string): void {
  clearTimeout(startupGiveUpTimer)
  startupGiveUpTimer = setTimeout(() => {
    const { activeSession } = mainState
    if (activeSession?.sessionId !== sessionId || activeSession.state !== 'starting') return
    mainLog(`[nuv] session ${sessionId} still starting after ${STARTUP_GIVE_UP_MS}ms; giving up`, 'warn')
    failSessionStartup(services, sessionId, 'ws_connect', {
      message: mt('无法连接语音识别服务，请检查网络'),
      category: 'connection',
      severity: 'transient',
    })
  }, STARTUP_GIVE_UP_MS).unref()
}
