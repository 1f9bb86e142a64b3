// The one record of what the main process holds in memory. Each field is written by the feature that it belongs
// to and read by anyone; there are no locks, since there is one event loop.
import type { AppWindow, Tray } from '#desktop/contract'
import { type CapsuleState, capsuleStateSchema } from '#shared/capsule/records'
import { type DealerState, dealerStateSchema } from '#shared/dealer/records'
import type {
  DictationSession,
  HudNotice,
  InsertTargetState,
  TranscriptionResult,
  WarmSessionPhase,
  WarmSessionState,
} from '#shared/dictation/records'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { Dictation } from './dictation'
import type { PrewarmedAsrSession, RetryablePolishRecord } from './dictation-records'

type Timer = ReturnType<typeof setTimeout>

interface WindowState {
  tray: Tray | null
  mainWindow: AppWindow | null
  hudWindow: AppWindow | null
  hudWindowLoading: boolean
  capsuleWindow: AppWindow | null
  agentWindow: AppWindow | null
  debugWindow: AppWindow | null
  mainReadyToShow: boolean
  /** In the main window, which may lie below others. */
  areNotesShown: boolean
  /** In milliseconds, when it last lost the keys. */
  mainWindowLeftAt: number
  /** Where it was when it was lost, if the application has then started by itself and nobody was writing in it. */
  lostMainWindow: 'behind' | 'closed' | null
  lastBroadcastedSnapshot: AppSnapshot | null
  bootstrapComplete: boolean
  isQuitting: boolean
  appMenuLastSignature: string | null
  powerSaveBlockerId: number | null
}

interface SessionFields {
  /** The latest, also when it is over. */
  dictation: Dictation | null
  activeSession: DictationSession | null
  activeTarget: InsertTargetState | null
  lastResult: TranscriptionResult | null
  /** What the HUD shows until the microphone is open. */
  pendingHudSession: DictationSession | null
  /** The runtime program opens one microphone at a time: a start waits for one that it has overtaken. */
  microphoneIsFree: Promise<unknown>
  activePartialText: string | null
  activePartialRawText: string | null
  /** Of sessions that are over while their words are still on the way to the history or to another feature. */
  unfinishedDeliveries: Set<UnfinishedDelivery>
  stopHotkeyReleasedAt: { sessionId: string; at: number } | null
  /** True for a short pulse after a start was refused. */
  sessionRejected: boolean
  retryablePolish: RetryablePolishRecord | null
  /** Settles when the last mute that was given up is undone. */
  systemAudioRestoring: Promise<void> | null
}

export interface UnfinishedDelivery {
  /** What would be lost with it. */
  undelivered?: { dictation: Dictation; session: DictationSession }
  /** The application ends before it is done. */
  cutShort?(): Promise<void>
}

interface WarmSessionFields {
  prewarmedAsrSession: PrewarmedAsrSession | null
  prewarmInFlight: Promise<void> | null
  warmWsPreconnectInFlight: Promise<void> | null
  warmState: WarmSessionState
  warmPhase: WarmSessionPhase | null
  warmExpiresAt: number | null
  lastWarmError: string | null
  warmRetryAttempt: number
  warmSessionManagerRunning: boolean
  warmSessionManagerGeneration: number
  warmConsumedSessionId: string | null
}

interface HudFields {
  hudNotice: HudNotice | null
  hudNoticeTimer: Timer | null
  /** What the notice says is under way, for whoever gives it up. */
  noticedWork: { notice: HudNotice; giveUp(): void } | null
  hudDismissedSessionId: string | null
  hudVisible: boolean
}

interface CapsuleFields {
  capsuleSnapshot: CapsuleState
}

interface AccountFields {
  /** The revocation code that the main window is still to be told. */
  pendingForcedLogoutReason: string | null
}

interface HotkeyFields {
  hotkeyError: { source: string; vars?: Record<string, string | number> } | null
  lastAxGranted: boolean | null
  hotkeySuspended: boolean
  registeredDictationHotkey: string | null
  registeredDictationAltHotkey: string | null
  registeredCapsuleHotkey: string | null
  unifiedHotkeyListenersAttached: boolean
  escCancelRegistered: boolean
  dictationKeyHeld: boolean
}

export interface MainProcessState
  extends WindowState,
    SessionFields,
    WarmSessionFields,
    HudFields,
    CapsuleFields,
    AccountFields,
    HotkeyFields {
  dealerState: DealerState
}

export function createMainProcessState(): MainProcessState {
  return {
    tray: null,
    mainWindow: null,
    hudWindow: null,
    hudWindowLoading: false,
    capsuleWindow: null,
    agentWindow: null,
    debugWindow: null,
    mainReadyToShow: false,
    areNotesShown: false,
    mainWindowLeftAt: 0,
    lostMainWindow: null,
    lastBroadcastedSnapshot: null,
    bootstrapComplete: false,
    isQuitting: false,
    appMenuLastSignature: null,
    powerSaveBlockerId: null,

    dictation: null,
    activeSession: null,
    activeTarget: null,
    lastResult: null,
    pendingHudSession: null,
    microphoneIsFree: Promise.resolve(),
    activePartialText: null,
    activePartialRawText: null,
    unfinishedDeliveries: new Set(),
    stopHotkeyReleasedAt: null,
    sessionRejected: false,
    retryablePolish: null,
    systemAudioRestoring: null,

    prewarmedAsrSession: null,
    prewarmInFlight: null,
    warmWsPreconnectInFlight: null,
    warmState: 'empty',
    warmPhase: null,
    warmExpiresAt: null,
    lastWarmError: null,
    warmRetryAttempt: 0,
    warmSessionManagerRunning: false,
    warmSessionManagerGeneration: 0,
    warmConsumedSessionId: null,

    hudNotice: null,
    hudNoticeTimer: null,
    noticedWork: null,
    hudDismissedSessionId: null,
    hudVisible: false,

    capsuleSnapshot: capsuleStateSchema.parse({}),

    pendingForcedLogoutReason: null,

    hotkeyError: null,
    lastAxGranted: null,
    hotkeySuspended: false,
    registeredDictationHotkey: null,
    registeredDictationAltHotkey: null,
    registeredCapsuleHotkey: null,
    unifiedHotkeyListenersAttached: false,
    escCancelRegistered: false,
    dictationKeyHeld: false,

    dealerState: dealerStateSchema.parse({}),
  }
}

export const mainState: MainProcessState = createMainProcessState()
