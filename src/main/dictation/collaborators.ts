// What a dictation needs from the rest of the application. Every function of this folder that needs any of it
// takes the whole record as its first argument. Sessions start, stop and cancel each other through `base/host`.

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
  /** Throws `AsrSessionError` when the back end refuses one. */
  createAsrSession(): Promise<RealtimeAsrSession>
  /** The back end, in the name of the user. */
  backend: Pick<AuthorizedClient, 'request'>
  /** Without an access token nobody is signed in. */
  signIn: Pick<AuthStore, 'read'>
  history: Pick<HistoryStore, 'append' | 'remove' | 'storedIds' | 'updateAudioFlag'>
  notes: Pick<NotesStore, 'append' | 'storedIds'>
  recordings: Recordings
  warm: WarmSessions
  phoneMic: PhoneMicrophone
  versions: VersionGate
  /** A dictation has been recorded whose text has to wait for the speech model of its language. */
  bringLateTexts(): void
  /** The small window for notes makes room for the HUD. */
  closeCapsule(): void
  /** Features that take the text of some dictations. */
  textDestinations(): readonly TextDestination[]
}

export interface DictationServices extends DictationCollaborators {
  systemAudio: SystemAudio
  microphoneTest: MicrophoneTest
}

/** The sound of dictations, by session id. The runtime program has written it when a stop is answered. */
export interface Recordings {
  hasRecording(sessionId: string): Awaitable<boolean>
  deleteRecordingFile(sessionId: string): Awaitable<boolean>
  /** Notes keep their sound apart from the history. False when there is none. */
  promoteRecordingToNote(sessionId: string): Awaitable<boolean>
  rollbackPromotedNoteRecording(sessionId: string): Awaitable<boolean>
  /** Makes room for the recording of this session by deleting the oldest ones. */
  enforceStorageLimit(sessionId: string): Promise<void>
}

export interface VersionGate {
  /** Bounded; never fails. */
  waitForFirstCheck(): Promise<void>
  isUpdateRequired(): boolean
}

/** Speech sessions that stand ready before anybody speaks. */
export interface WarmSessions {
  /** The user is here again. */
  dictationStarted(): void
  /** Always asked anew: a session that stands ready may have been made for a microphone that is gone. */
  resolveWarmAudioDevice(settings: UserSettings): Promise<string>
  /** Settles when no stream is being opened ahead any more. */
  awaitWarmPreconnect(): Promise<void>
  claimPrewarmedSession(scope: Omit<WarmSessionScope, 'sampleRate'>): PrewarmedAsrSession | null

  /** That of the persistent channel, while it is up, its credential is valid and it belongs to this user. */
  channelSession(userId: string): RealtimeAsrSession | null
  /** A session made in the meantime renews the credential of a channel that is up. */
  renewChannelSession(session: RealtimeAsrSession, userId: string): void

  /** The runtime program took the warm stream for this dictation: another has to be made. */
  armWarmRebuildDeadline(sessionId: string): void
  /** At the end of every dictation. */
  dictationEnded(): void

  // What the runtime program tells.
  channelReady(): void
  channelUnavailable(): void
  channelRejected(rejection: WireEvents['channel-rejected']): void
  rewarmAfterSocketClose(sessionId: string, close: { code: number; reason: string }): void
  runtimeCrashed(): void
}
