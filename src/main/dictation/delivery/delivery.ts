import type { InsertTargetState, TranscriptionResult } from '#shared/dictation/records'
import type { PhonePhaseReport } from '../../base/phone-microphone'
import type { UnfinishedDelivery } from '../../base/state'

/** The outcome of delivering a text, and the work that remains afterwards. */
export interface Delivery extends UnfinishedDelivery {
  /** The error that is reported to the phone when the text could not be inserted. */
  failure?: PhonePhaseReport
  /** The text for the snapshot, which all pages get. Undefined when it is only for one page or feature. */
  lastResult?: TranscriptionResult
  /** The application that got the text or, if the insertion failed, the focused one. */
  target?: InsertTargetState
  /** The remaining work, such as saving the text. Called when the session has ended. */
  afterwards(): Promise<void>
}
