import type { RecordingStorageInfo } from '#shared/history/records'

export interface StorageTabState {
  phase: 'loading' | 'ready' | 'error' | 'cleaning_orphans' | 'cleaning_all'
  /** Number of the newest request for the sizes of the recordings. */
  request: number
  /** The last known sizes of the recordings and of their disk. */
  info: RecordingStorageInfo | null
}

export type StorageTabAction =
  | { type: 'load'; request: number }
  | { type: 'loaded'; request: number; info: RecordingStorageInfo }
  | { type: 'failed'; request: number }
  | { type: 'cleanOrphans.start' }
  | { type: 'cleanAll.start' }
  | { type: 'clean.finished'; info: RecordingStorageInfo }
  | { type: 'clean.failed' }

export const UNKNOWN_STORAGE: StorageTabState = { phase: 'loading', request: 0, info: null }

export function isCleaning({ phase }: StorageTabState): boolean {
  return phase === 'cleaning_orphans' || phase === 'cleaning_all'
}

/** Ignores actions that don't fit the storage tab's phase, and responses to older requests for the sizes. */
export function storageTabReducer(state: StorageTabState, action: StorageTabAction): StorageTabState {
  const { phase, request, info } = state
  const isAwaited = 'request' in action && phase === 'loading' && action.request === request
  switch (action.type) {
    case 'load':
      return isCleaning(state) ? state : { phase: 'loading', request: action.request, info }
    case 'loaded':
      return isAwaited ? { phase: 'ready', request, info: action.info } : state
    case 'failed':
      return isAwaited ? { ...state, phase: 'error' } : state
    case 'cleanOrphans.start':
      return !isCleaning(state) && info?.orphanCount ? { ...state, phase: 'cleaning_orphans' } : state
    case 'cleanAll.start':
      return !isCleaning(state) && info?.fileCount ? { ...state, phase: 'cleaning_all' } : state
    case 'clean.finished':
      return isCleaning(state) ? { phase: 'ready', request, info: action.info } : state
    case 'clean.failed':
      return isCleaning(state) ? { ...state, phase: 'ready' } : state
  }
}
