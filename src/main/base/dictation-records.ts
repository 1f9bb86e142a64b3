// Types for the data of a dictation that several features use.
import type { AppContext, SessionAction } from '#shared/dictation/records'

/**
 * Times of one dictation's start, from the hotkey to the first partial text, for telemetry. They are epoch
 * milliseconds, absent until reached.
 */
export interface StartupTelemetryRecord {
  /** Id of the dictation's session; empty until recording has started. */
  sessionId: string
  prewarmHit: boolean
  warmWsHit?: boolean
  warmServerReadyHit?: boolean
  warmMiss?: boolean
  warmClaimFailed?: boolean
  warmReadyAgeMs?: number | null
  hotkeyAt: number
  startSessionEnterAt: number
  createSessionStartAt?: number
  createSessionDoneAt?: number
  runtimeStartCalledAt?: number
  localCaptureStartedAt?: number
  recordingStateBroadcastAt?: number
  warmWaitStartAt?: number
  warmWaitDoneAt?: number
  attachStartAt?: number
  attachDoneAt?: number
  wsConnectedAt?: number
  startFrameSentAt?: number
  asrReadyAt?: number
  recordingVisibleAt?: number
  soundCuePlayedAt?: number
  soundCueDoneAt?: number
  muteAcquireStartAt?: number
  muteAcquireDoneAt?: number
  muteReadyAt?: number
  muteDegraded?: boolean
  muteFailureReason?: string | null
  /**
   * True when the start cue is over (played, timed out, failed or switched off), or when the back end was
   * ready before it.
   */
  readyCueHandled?: boolean
  firstFrameSentAt?: number
  firstPartialAt?: number
  coldStart: boolean
  failed: boolean
  failureStage?: string
  telemetryFinalized?: boolean
}

/** What is needed to retry a failed polish of a dictation. Pages get only the session id and the expiry. */
export interface RetryablePolishRecord {
  sessionId: string
  backendSessionId: string
  outputMode: 'write' | 'translate' | 'structure' | 'correction'
  targetLanguage?: string
  punctuationMode?: string
  profession: string
  expiresAt: number
  /** The recognised text without the polish. */
  fallbackText: string
  appContext?: AppContext | null
  selectedText?: string
  clientLocalDate?: string
  clientTimezone?: string
}

/** A speech session that was requested from the back end before the dictation that will use it. */
export interface PrewarmedAsrSession {
  sessionToken: string
  wsUrl: string
  sampleRate: number
  channels: number
  frameMs: number
  expiresAt: number
  maxSessionSeconds: number | null
  /**
   * The runtime program's id of the connection that it has already opened for this session; `null` when only
   * the session's token is ready.
   */
  warmHandleId: number | null
  wsAcceptedAt: number | null
  startFrameSentAt: number | null
  serverReadyAt: number | null
  serverReadyEvent: boolean
  opusUplink: boolean
  phase: 'server-ready' | 'ws-connected' | 'failed'
  serverReadyMaxAgeMs: number
  /**
   * User, microphone and speech settings that the session was made for. A dictation with other ones can't use
   * it.
   */
  scope: WarmSessionScope
}

export interface WarmSessionScope {
  userId: string
  deviceId: string
  audioDeviceId: string
  language: string
  asrModel: string
  sampleRate: number
}

/**
 * Held while the computer's sound is muted for a dictation. Its holder must call `release` to restore the
 * sound.
 */
export interface MuteLease {
  release(): Promise<void>
}

/** A recording that the user started on a phone or watch, not on the computer. */
export interface PhoneCaptureReference {
  deviceId: string
  captureId?: string
}

export interface SessionStartOptions {
  phoneCapture?: PhoneCaptureReference
  action?: SessionAction
}

/** A voice edit of a selection in the note editor; offsets are those of the selection in the note. */
export interface NoteEditStart {
  selectedText: string
  noteEditTarget: { noteId: string; from: number; to: number }
}

export interface SessionCancelOptions {
  /**
   * Keeps the spoken words and the recording in the history. Set when the user didn't ask for the cancel, as
   * when the screen is locked.
   */
  keepsWords?: boolean
  /** Why the dictation was cancelled, as a message for its history entry. */
  reason?: string
}

export interface SessionStopOptions {
  /**
   * Set when the application stops the dictation by itself, because the microphone is lost or the time limit
   * is reached.
   */
  isAutomatic?: boolean
  returnFocusAfterCommit?: boolean
  /**
   * Set when the page that started the dictation takes the text itself, so that nothing is inserted
   * elsewhere.
   */
  handsTextBack?: boolean
}
