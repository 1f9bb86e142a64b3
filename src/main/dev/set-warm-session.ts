import type { AutomationRequests } from '#shared/dev/automation-requests'
import type { PrewarmedAsrSession } from '../base/dictation-records'
import { broadcastSnapshot } from '../base/host'
import { mainState } from '../base/state'
import type { WarmSessionManager } from '../dictation/warm/manager'

type WarmSessionRequest = Parameters<AutomationRequests['devSetWarmSession']>[0]

/** Shows a speech session that stands ready, or why there is none. */
export async function setWarmSession(
  warm: Pick<WarmSessionManager, 'resetWarmSession'>,
  { warmState, warmPhase, warmExpiresAt, lastWarmError }: WarmSessionRequest,
): Promise<void> {
  // A real one would keep its stream.
  warm.resetWarmSession()
  const phase = warmPhase ?? (warmState === 'ready' ? 'ws-connected' : null)
  const stands = (warmState === 'ready' || warmState === 'stale') && warmExpiresAt
  Object.assign(mainState, {
    warmState,
    warmPhase: phase,
    warmExpiresAt: warmExpiresAt ?? null,
    lastWarmError: lastWarmError ?? null,
    prewarmedAsrSession: stands ? fakeWarmSession(warmExpiresAt, phase === 'server-ready') : null,
  })
  await broadcastSnapshot()
}

/** Made for nobody: a dictation refuses it and makes its own. */
function fakeWarmSession(expiresAt: number, isServerReady: boolean): PrewarmedAsrSession {
  const now = Date.now()
  return {
    sessionToken: 'dev-warm-session-token',
    wsUrl: 'wss://warm.invalid/realtime',
    sampleRate: 16_000,
    channels: 1,
    frameMs: 200,
    expiresAt,
    maxSessionSeconds: null,
    warmHandleId: null,
    wsAcceptedAt: null,
    startFrameSentAt: isServerReady ? now - 100 : null,
    serverReadyAt: isServerReady ? now - 50 : null,
    serverReadyEvent: isServerReady,
    opusUplink: false,
    phase: isServerReady ? 'server-ready' : 'ws-connected',
    serverReadyMaxAgeMs: 0,
    scope: { userId: '', deviceId: '', audioDeviceId: '', language: '', asrModel: '', sampleRate: 16_000 },
  }
}
