// Records of a running dictation that the state record holds and several features read.
import type { AppContext, SessionAction } from '#shared/dictation/records'

/** One start timed from the hotkey to the first partial text. Times are epoch milliseconds, absent until reached. */
export interface StartupTelemetryRecord {
  /** Empty until capture has started. */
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
  /** The start cue is over (played, timed out, failed or switched off), or the back end was ready first. */
  readyCueHandled?: boolean
  firstFrameSentAt?: number
  firstPartialAt?: number
  coldStart: boolean
  failed: boolean
  failureStage?: string
  telemetryFinalized?: boolean
}

/** What it takes to ask again for a polish that failed. Pages see its session id and expiry only. */
export interface RetryablePolishRecord {
  sessionId: string
  backendSessionId: string
  outputMode: 'write' | 'translate' | 'structure' | 'correction'
  targetLanguage?: string
  punctuationMode?: string
  profession: string
  expiresAt: number
  /** The text that was committed in place of the polished one. */
  fallbackText: string
  appContext?: AppContext | null
  selectedText?: string
  clientLocalDate?: string
  clientTimezone?: string
}

/** A speech session minted ahead of its dictation. */
export interface PrewarmedAsrSession {
  sessionToken: string
  wsUrl: string
  sampleRate: number
  channels: number
  frameMs: number
  expiresAt: number
  maxSessionSeconds: number | null
  /** The runtime's handle of the stream opened ahead; null when only the credential is ready. */
  warmHandleId: number | null
  wsAcceptedAt: number | null
  startFrameSentAt: number | null
  serverReadyAt: number | null
  serverReadyEvent: boolean
  opusUplink: boolean
  phase: 'server-ready' | 'ws-connected' | 'failed'
  serverReadyMaxAgeMs: number
  /** For whom and for what the session was made. */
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

/** The right and duty to give the system its sound back. */
export interface MuteLease {
  release(): Promise<void>
}

/** A capture that a phone or watch began by itself. */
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
  /** It wasn't the user who wanted it to end: what was said stays in the history. */
  keepsWords?: boolean
  /** What the history says of it then. */
  reason?: string
}

export interface SessionStopOptions {
  /** Nobody has asked for it: the user can't be heard any longer. */
  isUnasked?: boolean
  returnFocusAfterCommit?: boolean
  /** The page that began the dictation for itself waits for the text. */
  handsTextBack?: boolean
}
