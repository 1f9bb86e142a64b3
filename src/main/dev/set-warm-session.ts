import type { AutomationRequests } from '#shared/dev/automation-requests'
import type { PrewarmedAsrSession } from '../base/dictation-records'
import { broadcastSnapshot } from '../base/host'
import { mainState } from '../base/state'
import type { WarmSessionManager } from '../dictation/warm/manager'

type WarmSessionRequest = Parameters<AutomationRequests['devSetWarmSession']>[0]

/** Simulates the state of the speech session that is opened in advance, or an error that prevents it. */
export async function setWarmSession(
  warm: Pick<WarmSessionManager, 'resetWarmSession'>,
  { warmState, warmPhase, warmExpiresAt, lastWarmError }: WarmSessionRequest,
): Promise<void> {
  // Closes the real session, whose stream would stay open otherwise.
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

/** A session that belongs to no user, so that a dictation rejects it and opens its own. */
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
