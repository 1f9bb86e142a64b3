// Requests by which scripts and the debug window put the application into a certain state, or read that
// state. They don't work in the packaged application.

import type { AuthState } from '../account/records'
import type { RequestFailure } from '../account/requests'
import type {
  DictationSession,
  HudNotice,
  RetryablePolish,
  SessionAction,
  SessionPurpose,
  SessionState,
  WarmSessionSnapshot,
} from '../dictation/records'
import type { OutputMode } from '../settings/vocabulary'
import type { AppSnapshot } from '../snapshot/records'

/**
 * Settings of the automation mode, in which fakes replace the runtime program and the back end's speech
 * sessions.
 */
export interface E2EHarnessConfig {
  createSessionDelayMs: number
  wsConnectDelayMs: number
  startFrameDelayMs: number
  runtimeStartDelayMs: number
  sessionExpiresInSeconds: number
  runtimeReady: boolean
  targetApp: string
  /** The error that the next request for a speech session gets, once. */
  nextCreateSessionFailure: { code: string; message: string; httpStatus: number } | null
  /** The stage of the next dictation that fails, once. */
  failStage: 'create_session' | 'runtime' | null
  suppressCapsuleBlur: boolean
}

export interface HotkeyDebugState {
  unifiedHotkeyListenersAttached: boolean
  registeredDictationHotkey: string | null
  hotkeyError: string | null
}

type SessionSummary = Pick<DictationSession, 'sessionId' | 'state' | 'purpose' | 'targetApp'>

export interface SessionDebugState extends WarmSessionSnapshot {
  auth: AuthState
  activeSession: SessionSummary | null
  pendingHudSession: SessionSummary | null
  queuedPendingStopTrigger: object | null
  hasStartSessionPromise: boolean
  stopping: boolean
  dictationKeyHeld: boolean
  hasPrewarmInFlight: boolean
  /** Always empty: the application handles the events of ready speech sessions at once, and stores none. */
  asrReadyEvents: [string, object][]
  asrReadyListenerCount: number
  startupTelemetrySize: number
  snapshot: AppSnapshot
}

interface Done {
  ok: true
}
type DoneWithSnapshot = Done & { snapshot: AppSnapshot }
type InjectedRetry = Done & RetryablePolish

export interface AutomationRequests {
  devInjectIdleRecovered(request: {
    overrideSessionId?: string
    expiresInSec?: number
    outputMode?: OutputMode
    profession?: string
    fakeText: string
  }): InjectedRetry
  devInjectPolishError(request: { fakeText: string; message: string }): InjectedRetry
  devExpireRetry(): Done | { ok: false; reason: 'no-retry' }
  devGetRetryablePolish(): RetryablePolish | null
  devClearState(): Done

  devGetLastSessionId(): { sessionId: string | null }
  devGetSessionDebugState(): SessionDebugState
  devGetTelemetryEvents(): object[]
  devClearTelemetryEvents(): Done
  devWaitVersionPolicy(): DoneWithSnapshot
  devSeedAuthState(request?: { email?: string }): (DoneWithSnapshot & { email: string }) | RequestFailure
  devConfigureE2EStartup(config: Partial<E2EHarnessConfig>): DoneWithSnapshot & { config: E2EHarnessConfig }

  devGetHotkeyState(): HotkeyDebugState
  devEnsureHotkeyListeners(): DoneWithSnapshot & { hotkeyState: HotkeyDebugState }
  devEmitHotkeyPressed(event?: { id?: string }): DoneWithSnapshot
  devEmitHotkeyReleased(event?: { id?: string; durationMs?: number }): DoneWithSnapshot

  devEmitAsrReady(event: {
    sessionId: string
    wsConnectedAt?: number
    startFrameSentAt?: number
    readyAt?: number
  }): DoneWithSnapshot
  devEmitFirstFrameSent(event: { sessionId: string; sentAt?: number }): DoneWithSnapshot
  devEmitAsrPartial(event: { sessionId: string; text?: string }): DoneWithSnapshot
  devEmitWsClose(event: { sessionId: string; code?: number; reason?: string }): DoneWithSnapshot

  devSetWarmSession(
    state: Pick<WarmSessionSnapshot, 'warmState'> & Partial<WarmSessionSnapshot>,
  ): DoneWithSnapshot
  devForceWarmRefresh(): DoneWithSnapshot & { config: E2EHarnessConfig }

  devSetHudState(request: {
    state: SessionState
    purpose?: SessionPurpose
    action?: SessionAction
    partialText?: string
    targetApp?: string
  }): Done & { sessionId: string }
  devShowHudNotice(
    notice: Partial<HudNotice> & Pick<HudNotice, 'kind' | 'message'> & { durationMs?: number },
  ): Done
}
