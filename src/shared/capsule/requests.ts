import type { Point, Rectangle } from '../geometry'
import type { CapsuleFilter } from '../notes/colors'
import type { AppSnapshot } from '../snapshot/records'
import type { DragTransport, NativeDragPayload } from './records'

export interface CapsuleDragRequest {
  noteId: string
  /** None when the note is gone. */
  preparedPayload: NativeDragPayload | null
  /** Where the page shows the note. */
  place?: Rectangle
}

export interface CapsuleDropReport {
  noteId: string
  dropped: boolean
  dropPoint: Point | null
}

/** How far the page is with showing the panel or taking it away. */
export interface CapsuleMotionReport {
  phase: 'entering' | 'leaving'
  /** Milliseconds since the epoch. */
  at: number
  /** That of the snapshot that began it. */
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
