// One-way traffic: messages from pages, and events from the main process.

import type { HomeAgentConversationRecord } from '../agent/records'
import type { CapsuleDragRequest, CapsuleMotionReport } from '../capsule/requests'
import type {
  DealerOverlayNotice,
  DealerOverlayState,
  DealerPaneSnapshotMessage,
  DealerTooltipRequest,
} from '../dealer/overlay'
import type { DealerDragMove } from '../dealer/requests'
import type { ReplayAsrReply } from '../dev/records'
import type { ErrorCategory } from '../dictation/records'
import type { PhrasesSnapshot } from '../phrases/records'
import type { DealerSourceId, ThemePreference } from '../settings/vocabulary'
import type { SnapshotMessage } from '../snapshot/decoder'
import type { AgentWindowSnapshot, AppSnapshot, CapsuleWindowSnapshot } from '../snapshot/records'

export interface PageMessages {
  notifyRecordingSoundPlayed(message: { requestId: string }): void
  /** Sent by the main window's page: true when it shows the notes, false when it shows another view. */
  notesShown(areShown: boolean): void
  reportCapsuleFirstFrame(report: CapsuleMotionReport): void
  reportCapsuleTransitionEnd(
    report: CapsuleMotionReport & { frameDeltas: number[]; longTaskMs: number[] },
  ): void

  dealerDragPrepare(message: { sourceId: DealerSourceId }): void
  dealerDragStart(message: { sourceId: DealerSourceId }): void
  dealerDragMove(move: DealerDragMove): void
  dealerDragCancel(): void
  dealerPaneSnapshotPainted(message: { sourceId: DealerSourceId; token: number }): void
  dealerShellSettlePainted(message: { token: number }): void

  overlayShowTooltip(tooltip: DealerTooltipRequest): void
  overlayHideTooltip(): void
  overlayShowNotice(notice: DealerOverlayNotice): void
  overlayHideNotice(): void

  /** Result of the reCAPTCHA check, sent by the bridge script in the window of the check. */
  recaptchaResult(message: unknown): void
}

/** Messages that block the page until the main process has answered. */
export interface BlockingMessages {
  startNativeCapsuleDragSync(request: CapsuleDragRequest): void
}

interface VoiceEditText {
  sessionId: string
  /** The whole rewritten text so far, not only its newest part. */
  text: string
}

/** The payload of each event; `undefined` for events that have none. */
export interface PageEvents {
  snapshot: SnapshotMessage<AppSnapshot>
  capsuleSnapshot: SnapshotMessage<CapsuleWindowSnapshot>
  partialText: { partialText: string | null; partialRawText: string | null }
  eagerTheme: ThemePreference | undefined
  toast: string
  menuCommand: string
  /** The back end's error code that signed the user out, such as "device_revoked". */
  forcedLogout: string
  openNote: string
  capsuleWillHide: undefined
  playRecordingSound: { kind: 'start' | 'end'; requestId: string }
  /**
   * What the user presses to choose a new hotkey: a key combination (`accelerator`), or a single `key` that
   * was pressed or released (`phase`).
   */
  hotkeyRecorded: { accelerator?: string; key?: string; phase?: string }

  correctTextPartial: { text: string }
  noteVoiceEditDelta: VoiceEditText
  noteVoiceEditDone: VoiceEditText
  noteVoiceEditError: { sessionId: string; message: string; category: ErrorCategory; code?: string }

  phrasesChanged: SnapshotMessage<PhrasesSnapshot>
  helpDoChanged: undefined
  dealerOverlayState: DealerOverlayState
  dealerPaneSnapshot: DealerPaneSnapshotMessage

  agentConversationChanged: {
    conversationId: string
    record: HomeAgentConversationRecord
    /**
     * Number of items at the start of the conversation that haven't changed. `record` leaves them out, since
     * sending a long conversation takes time.
     */
    unchanged?: number
  }
  agentStreamDelta: {
    conversationId: string
    itemId: string
    delta: string
    kind?: 'reasoning'
    /**
     * `delta` is the whole text so far and replaces the text that the page has. Sent for pages that open in
     * the middle of an answer.
     */
    reset?: true
  }
  agentError: {
    conversationId: string
    code: string
    message: string
    /** Time before which the model's server refuses further requests, in milliseconds since 1970. */
    retryAt?: number
  }
  agentWindowSnapshot: AgentWindowSnapshot

  devReplayAsrProgress: ReplayAsrReply['runs'][number]
}
