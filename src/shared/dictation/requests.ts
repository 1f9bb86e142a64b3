import type { AsrSceneCatalog } from '../dictionary/speech-scenes'
import type { InstalledApp } from '../settings/schema'
import type { SnapshotMessage } from '../snapshot/decoder'
import type { AppSnapshot, CapsuleWindowSnapshot } from '../snapshot/records'
import type { AudioLevels, DictationSession, TranscriptionResult } from './records'

export type PolishRetryResult =
  | { ok: true; text: string; promptVersion?: number }
  | { ok: false; reason: 'expired' | 'unauthorized' | 'transcript_missing' | 'unavailable' }
  | { ok: false; reason: 'error'; code: string; message: string }

export interface NoteVoiceEditRequest {
  selectedText: string
  noteId: string
  from: number
  to: number
}

export interface SessionRequests {
  /** With `held`, the revision of its snapshot, a page gets lists as changes to that snapshot if possible. */
  getSnapshot(held?: number): SnapshotMessage<AppSnapshot>
  getCapsuleSnapshot(held?: number): SnapshotMessage<CapsuleWindowSnapshot>
  /**
   * Answers with the changes to the last snapshot that the page was sent. Pages also use this to request the
   * rest of long lists.
   */
  refresh(): SnapshotMessage<AppSnapshot>

  startSession(): DictationSession
  stopSession(): TranscriptionResult | null
  toggleSession(): DictationSession | TranscriptionResult | null
  toggleAppInputSession(): DictationSession | TranscriptionResult | null
  cancelSession(): AppSnapshot
  retryRealtimePolish(): PolishRetryResult
  dismissHudNotice(): void
  getAudioLevels(sessionId: string): AudioLevels

  /**
   * Starts a dictation that changes the selected text of a note. `reason` is "empty-selection", "busy" or the
   * message of a failed start.
   */
  startNoteVoiceEdit(
    request: NoteVoiceEditRequest,
  ): { ok: true; sessionId: string } | { ok: false; reason: string }
  cancelNoteVoiceEdit(request: { sessionId: string }): void

  /** Starts a microphone test. Without `deviceId`, it tests the system's default input. */
  startMicTest(deviceId?: string): { sessionId: string }
  getMicTestLevels(sessionId: string): number[]
  /** Stops a microphone test. Without `sessionId`, it stops the one that is running. */
  stopMicTest(sessionId?: string): void

  listInstalledApps(): InstalledApp[]
  /** Answers with the application's icon as a data URL, or with `null` if none is found. */
  getInstalledAppIcon(identifier: string): string | null
  getAsrSceneCatalog(): AsrSceneCatalog | null
}
