// Measures how fast and how smoothly the capsule opens and closes, one transition at a time.
import { randomUUID } from 'node:crypto'
import type { CapsuleTransitionRecord } from '../telemetry/capsule-fields'

/** A transition that hasn't ended within this time has failed. */
const TRANSITION_TIMEOUT_MS = 800

/** The steps of a transition whose times are measured. Each is `null` until it is reached. */
const NO_MILESTONES = {
  hostUnparkAt: null,
  nativeShowAt: null,
  snapshotSentAt: null,
  rendererSnapshotAt: null,
  firstRafAt: null,
  transitionEndAt: null,
  hostParkAt: null,
  nativeHideAt: null,
}
export type CapsuleMilestone = keyof typeof NO_MILESTONES

type TransitionOptions = Partial<
  Pick<CapsuleTransitionRecord, 'theme' | 'hotkeyAt' | 'notesCount' | 'preferredHeight'>
>

interface TransitionListeners {
  /** Called for every transition that ends, also when another one replaces it. */
  closed(record: CapsuleTransitionRecord): void
  /** Called when a transition has ended, but not when another one replaces it. */
  finished(): void
}

export class CapsuleTransitions {
  readonly #listeners: TransitionListeners
  #open: CapsuleTransitionRecord | null = null
  #timer: NodeJS.Timeout | undefined

  constructor(listeners: TransitionListeners) {
    this.#listeners = listeners
  }

  /** The transition that is being measured, or `null`. The capsule's snapshots contain its id. */
  get current(): Pick<CapsuleTransitionRecord, 'transitionId' | 'action'> | null {
    return this.#open
  }

  beginCapsuleTransition(
    action: CapsuleTransitionRecord['action'],
    trigger: string,
    options: TransitionOptions = {},
  ): string {
    this.abandonCapsuleTransition()
    const transitionId = randomUUID()
    this.#open = {
      transitionId,
      action,
      trigger,
      theme: 'unknown',
      hotkeyAt: null,
      mainEnterAt: Date.now(),
      ...NO_MILESTONES,
      frameDeltas: [],
      longTaskMs: [],
      heightIpcDuringTransition: 0,
      boundsAppliedDuringTransition: 0,
      nativeShowCount: 0,
      nativeHideCount: 0,
      notesCount: 0,
      preferredHeight: 0,
      success: false,
      finished: false,
      ...options,
    }
    this.#timer = setTimeout(
      () => this.finishCapsuleTransition(false, transitionId),
      TRANSITION_TIMEOUT_MS,
    ).unref()
    return transitionId
  }

  finishCapsuleTransition(success: boolean, transitionId?: string): void {
    if (this.#close(success, transitionId)) this.#listeners.finished()
  }

  abandonCapsuleTransition(): void {
    this.#close(false)
  }

  /**
   * Records when a step of the transition was reached; only the first report counts. Pages also pass the id
   * of the transition, so that late reports about an earlier one are ignored.
   */
  markCapsuleMilestone(milestone: CapsuleMilestone, at = Date.now(), transitionId?: string): void {
    const record = this.#record(transitionId)
    if (!record) return
    record[milestone] ??= at
    if (milestone === 'nativeShowAt') record.nativeShowCount += 1
    if (milestone === 'nativeHideAt') record.nativeHideCount += 1
  }

  recordCapsuleFrames(frameDeltas: number[], longTaskMs: number[], transitionId?: string): void {
    const record = this.#record(transitionId)
    record?.frameDeltas.push(...frameDeltas)
    record?.longTaskMs.push(...longTaskMs)
  }

  /**
   * Counts new content heights and new layouts of the window during the animation: the user would see the
   * window jump.
   */
  countCapsuleDisturbance(disturbance: 'heightIpcDuringTransition' | 'boundsAppliedDuringTransition'): void {
    const record = this.#open
    if (record?.firstRafAt != null && record.transitionEndAt === null) record[disturbance] += 1
  }

  #record(transitionId?: string): CapsuleTransitionRecord | null {
    const isMeant = transitionId === undefined || transitionId === this.#open?.transitionId
    return isMeant ? this.#open : null
  }

  #close(success: boolean, transitionId?: string): boolean {
    const record = this.#record(transitionId)
    if (!record) return false
    clearTimeout(this.#timer)
    this.#open = null
    this.#listeners.closed({ ...record, success, finished: true })
    return true
  }
}
