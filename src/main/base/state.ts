// The in-memory state of the main process. All code can read a field; as a rule, only the feature that it
// belongs to writes it. No locks are needed, since everything runs on one event loop.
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
  /** True while the main window shows the page of the notes, also when other windows cover it. */
  areNotesShown: boolean
  /** When the main window last lost the keyboard focus, in milliseconds since 1970. */
  mainWindowLeftAt: number
  /**
   * Where the main window was before the application restarted by itself. `null` after a normal start, and
   * when the user was working in that window.
   */
  mainWindowBeforeRestart: 'behind' | 'closed' | null
  lastBroadcastedSnapshot: AppSnapshot | null
  bootstrapComplete: boolean
  isQuitting: boolean
  appMenuLastSignature: string | null
  powerSaveBlockerId: number | null
}

interface SessionFields {
  /** The latest dictation, also after it has ended. */
  dictation: Dictation | null
  activeSession: DictationSession | null
  activeTarget: InsertTargetState | null
  lastResult: TranscriptionResult | null
  /** The session that the HUD shows while a dictation is starting, until the microphone is open. */
  pendingHudSession: DictationSession | null
  /**
   * Resolves when the latest attempt to start a recording has ended. If its dictation was aborted meanwhile,
   * that recording is cancelled by then. The next start waits for that, since the runtime program opens only
   * one microphone at a time.
   */
  previousCaptureStart: Promise<unknown>
  activePartialText: string | null
  activePartialRawText: string | null
  /**
   * Deliveries whose dictations have ended, but that have work left, such as saving the text or passing it to
   * another feature.
   */
  unfinishedDeliveries: Set<UnfinishedDelivery>
  stopHotkeyReleasedAt: { sessionId: string; at: number } | null
  /** True for half a second after the capsule was refused because of a running dictation: the HUD flashes. */
  sessionRejected: boolean
  retryablePolish: RetryablePolishRecord | null
  /**
   * The latest release of a mute: resolves when the computer's sound is restored. `null` until a mute has
   * been released.
   */
  systemAudioRestoring: Promise<void> | null
}

export interface UnfinishedDelivery {
  /** The dictation that the next start adds to the history if the application crashes during the delivery. */
  undelivered?: { dictation: Dictation; session: DictationSession }
  /** Saves the dictated text in the history if the application quits before the delivery is finished. */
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
  /** Work that a notice reports as being in progress. `giveUp` aborts it. */
  noticedWork: { notice: HudNotice; giveUp(): void } | null
  hudDismissedSessionId: string | null
  hudVisible: boolean
}

interface CapsuleFields {
  capsuleSnapshot: CapsuleState
}

interface AccountFields {
  /** Error code of a revoked sign-in that the main window still has to show to the user. */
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
    mainWindowBeforeRestart: null,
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
    previousCaptureStart: Promise.resolve(),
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
