import type { Point, Rectangle } from '../geometry'
import type { CapsuleFilter } from '../notes/colors'
import type { AppSnapshot } from '../snapshot/records'
import type { DragTransport, NativeDragPayload } from './records'

export interface CapsuleDragRequest {
  noteId: string
  /** Content of the dragged note; `null` when the note no longer exists. */
  preparedPayload: NativeDragPayload | null
  /** Where the page shows the dragged note: the picture that follows the pointer is taken there. */
  place?: Rectangle
}

export interface CapsuleDropReport {
  noteId: string
  dropped: boolean
  dropPoint: Point | null
}

/** Progress of the panel's opening or closing animation, as the page reports it. */
export interface CapsuleMotionReport {
  phase: 'entering' | 'leaving'
  /** Time of this report on the panel's animation, in milliseconds since the epoch. */
  at: number
  /** Id of the animation, from the snapshot that started it. */
  transitionId: string | null
}

export interface CapsuleRequests {
  toggleCapsule(): AppSnapshot
  hideCapsule(): AppSnapshot
  updateCapsuleContentHeight(height: number): void
  setCapsuleFilter(filter: CapsuleFilter): void
  cycleCapsuleFilter(direction: 'next' | 'prev'): void
  selectCapsuleNote(noteId: string): void
  insertNoteToCapturedTarget(noteId: string): AppSnapshot
  openNoteInMain(noteId: string): void

  prepareCapsuleDrag(noteId: string): NativeDragPayload
  startNativeCapsuleDrag(request: CapsuleDragRequest): AppSnapshot
  capsuleDragStart(noteId: string): void
  completeCapsuleDrag(report: CapsuleDropReport & { transport: DragTransport }): AppSnapshot
  capsuleDragEnd(report: CapsuleDropReport): AppSnapshot
}
