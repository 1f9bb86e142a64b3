// What the dictation needs from other features. Most functions in this folder take the whole record as their
// first argument. They call `base/host` to start or stop a dictation.

import type { WireEvents } from '#shared/runtime/events'
import type { UserSettings } from '#shared/settings/schema'
import type { AuthStore } from '../backend/auth-store'
import type { AuthorizedClient } from '../backend/authorized-client'
import type { PrewarmedAsrSession, WarmSessionScope } from '../base/dictation-records'
import type { PhoneMicrophone } from '../base/phone-microphone'
import type { TextDestination } from '../base/text-destination'
import type { Awaitable, HistoryStore, NotesStore } from '../database/stores'
import type { RuntimeClient } from '../runtime/client'
import type { SettingsStore } from '../settings/settings-store'
import type { Telemetry } from '../telemetry/telemetry'
import type { RealtimeAsrSession } from './backend/realtime-session'
import type { MicrophoneTest } from './sound/microphone-test'
import type { SystemAudio } from './sound/system-audio-mute'

export interface DictationCollaborators {
  runtime: RuntimeClient
  settings: Pick<SettingsStore, 'read'>
  telemetry: Telemetry
  /**
   * Requests a speech session. Throws `AsrSessionError` when the back end refuses it or no user is signed in.
   */
  createAsrSession(): Promise<RealtimeAsrSession>
  /** Sends requests to the back end as the signed-in user. */
  backend: Pick<AuthorizedClient, 'request'>
  /** The stored sign-in. Without an access token in it, no user is signed in. */
  signIn: Pick<AuthStore, 'read'>
  history: Pick<HistoryStore, 'append' | 'remove' | 'storedIds' | 'updateAudioFlag'>
  notes: Pick<NotesStore, 'append' | 'storedIds'>
  recordings: Recordings
  warm: WarmSessions
  phoneMic: PhoneMicrophone
  versions: VersionGate
  /** Adds the texts of earlier recordings to the history once the speech model of their language is ready. */
  bringLateTexts(): void
  /** Closes the capsule (the quick notes window), to make room for the HUD. */
  closeCapsule(): void
  /** Features that take the text of some dictations. */
  textDestinations(): readonly TextDestination[]
}

export interface DictationServices extends DictationCollaborators {
  systemAudio: SystemAudio
  microphoneTest: MicrophoneTest
}

/** Recordings by session id. A recording is complete once the runtime program has answered the stop. */
export interface Recordings {
  hasRecording(sessionId: string): Awaitable<boolean>
  deleteRecordingFile(sessionId: string): Awaitable<boolean>
  /** Moves a recording from the history's folder to that of the notes. False when there is none. */
  promoteRecordingToNote(sessionId: string): Awaitable<boolean>
  rollbackPromotedNoteRecording(sessionId: string): Awaitable<boolean>
  /** Deletes the oldest recordings if this session's recording has brought them above the storage limit. */
  enforceStorageLimit(sessionId: string): Promise<void>
}

export interface VersionGate {
  /** Resolves after the first check for required updates, or after a timeout. Never rejects. */
  waitForFirstCheck(): Promise<void>
  isUpdateRequired(): boolean
}

/** Speech sessions that are opened in advance, so that a dictation starts at once. */
export interface WarmSessions {
  /**
   * Called when a dictation starts. Resumes the preparation of sessions if it was paused for an idle user.
   */
  dictationStarted(): void
  /**
   * The computer's microphone that a dictation would use now. Determined anew at each start, since
   * microphones can be unplugged.
   */
  resolveWarmAudioDevice(settings: UserSettings): Promise<string>
  /** Resolves when no speech stream is being opened in advance any more. */
  awaitWarmPreconnect(): Promise<void>
  claimPrewarmedSession(scope: Omit<WarmSessionScope, 'sampleRate'>): PrewarmedAsrSession | null

  /**
   * The session of the persistent channel. `null` while no channel is in use, when its token has expired, or
   * when it belongs to another user.
   */
  channelSession(userId: string): RealtimeAsrSession | null
  /** Gives the persistent channel the token of a newer session, if it is up and belongs to this user. */
  renewChannelSession(session: RealtimeAsrSession, userId: string): void

  /** Schedules the opening of another speech stream, since this dictation has taken the prepared one. */
  armWarmRebuildDeadline(sessionId: string): void
  /** Called at the end of every dictation. Prepares a session for the next one. */
  dictationEnded(): void

  // Handlers for events of the runtime program.
  channelReady(): void
  channelUnavailable(): void
  channelRejected(rejection: WireEvents['channel-rejected']): void
  rewarmAfterSocketClose(sessionId: string, close: { code: number; reason: string }): void
  runtimeCrashed(): void
}
