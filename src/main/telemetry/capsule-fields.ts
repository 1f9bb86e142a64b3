export interface CapsuleTransitionRecord {
  transitionId: string
  action: 'open' | 'close'
  /** Reason why the capsule has opened or closed, such as "hotkey" or "blur". */
  trigger: string
  theme: string
  hotkeyAt: number | null
  mainEnterAt: number
  hostUnparkAt: number | null
  nativeShowAt: number | null
  snapshotSentAt: number | null
  rendererSnapshotAt: number | null
  firstRafAt: number | null
  transitionEndAt: number | null
  hostParkAt: number | null
  nativeHideAt: number | null
  frameDeltas: number[]
  longTaskMs: number[]
  heightIpcDuringTransition: number
  boundsAppliedDuringTransition: number
  nativeShowCount: number
  nativeHideCount: number
  notesCount: number
  preferredHeight: number
  success: boolean
  finished: boolean
}

/** Telemetry fields that say how quickly and how smoothly the capsule opened or closed. */
export function capsuleFields(record: CapsuleTransitionRecord) {
  const { mainEnterAt, hotkeyAt, firstRafAt, transitionEndAt, frameDeltas, longTaskMs } = record
  const above = (limit: number, spans: number[]) => spans.filter(span => span > limit).length
  return {
    transition_id: record.transitionId,
    action: record.action,
    trigger: record.trigger,
    theme: record.theme,
    hotkey_at: hotkeyAt,
    main_enter_at: mainEnterAt,
    host_unpark_at: record.hostUnparkAt,
    native_show_at: record.nativeShowAt,
    snapshot_sent_at: record.snapshotSentAt,
    renderer_snapshot_at: record.rendererSnapshotAt,
    first_raf_at: firstRafAt,
    transition_end_at: transitionEndAt,
    host_park_at: record.hostParkAt,
    native_hide_at: record.nativeHideAt,

    open_to_first_raf_ms: firstRafAt === null ? null : firstRafAt - mainEnterAt,
    hotkey_to_first_raf_ms: firstRafAt === null ? null : firstRafAt - (hotkeyAt ?? mainEnterAt),
    visual_duration_ms: firstRafAt === null || transitionEndAt === null ? null : transitionEndAt - firstRafAt,
    frame_count: frameDeltas.length,
    max_frame_delta_ms: Math.max(0, ...frameDeltas),
    dropped_frame_count_24ms: above(24, frameDeltas),
    dropped_frame_count_32ms: above(32, frameDeltas),
    long_task_count_50ms: above(50, longTaskMs),
    height_ipc_during_transition: record.heightIpcDuringTransition,
    bounds_applied_during_transition: record.boundsAppliedDuringTransition,
    native_show_count: record.nativeShowCount,
    native_hide_count: record.nativeHideCount,
    notes_count: record.notesCount,
    preferred_height: record.preferredHeight,
    success: record.success,
  }
}
