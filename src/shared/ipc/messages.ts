// What travels one way: notifications of the pages, and events of the process behind them.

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
  /** Of the main window's page: false while it shows another view. */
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

  /** Sent by the reCAPTCHA page's own bridge. */
  recaptchaResult(message: unknown): void
}

/** The page stands still until the process has answered. */
export interface BlockingMessages {
  startNativeCapsuleDragSync(request: CapsuleDragRequest): void
}

interface VoiceEditText {
  sessionId: string
  /** All of the text so far. */
  text: string
}

/** Payloads by event; `undefined` for events that only tell that something happened. */
export interface PageEvents {
  snapshot: SnapshotMessage<AppSnapshot>
  capsuleSnapshot: SnapshotMessage<CapsuleWindowSnapshot>
  partialText: { partialText: string | null; partialRawText: string | null }
  eagerTheme: ThemePreference | undefined
  toast: string
  menuCommand: string
  /** The code that ended the signed-in state. */
  forcedLogout: string
  openNote: string
  capsuleWillHide: undefined
  playRecordingSound: { kind: 'start' | 'end'; requestId: string }
  /** Either a whole combination, or one native key going down or up. */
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
    /** So many items in front of those of the record are as they were: a long conversation takes a while to send. */
    unchanged?: number
  }
  agentStreamDelta: {
    conversationId: string
    itemId: string
    delta: string
    kind?: 'reasoning'
    /** The delta is the whole text so far, for pages that came in the middle: it takes the place of what they have. */
    reset?: true
  }
  agentError: {
    conversationId: string
    code: string
    message: string
    /** In milliseconds: before, another try is in vain. */
    retryAt?: number
  }
  agentWindowSnapshot: AgentWindowSnapshot

  devReplayAsrProgress: ReplayAsrReply['runs'][number]
}
