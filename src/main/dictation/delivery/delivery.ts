import type { InsertTargetState, TranscriptionResult } from '#shared/dictation/records'
import type { PhonePhaseReport } from '../../base/phone-microphone'
import type { UnfinishedDelivery } from '../../base/state'

/** A text that has been brought to its place, or as near to it as could be. */
export interface Delivery extends UnfinishedDelivery {
  /** What the phone is told when not all is done. */
  failure?: PhonePhaseReport
  /** The text, if every page may show it. */
  lastResult?: TranscriptionResult
  /** Who got it, or should have. */
  target?: InsertTargetState
  /** What is left to do when the session is over. */
  afterwards(): Promise<void>
}
