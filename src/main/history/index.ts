// The history of dictations, with their recordings.
import type { Feature } from '../base/feature'
import type { DatabaseStores, FallbackStores } from '../database'
import { type HistoryRecordings, historyRequests } from './requests'

export function historyFeature(
  stores: DatabaseStores | FallbackStores,
  recordings: HistoryRecordings,
): Feature {
  return { name: 'history', requests: historyRequests(stores, recordings) }
}
