import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { RequestHandlers } from '../../base/requests'
import { encodeSnapshotFor } from '../../base/snapshot-encoders'
import { buildSnapshot, type SnapshotSources } from './build'

export function snapshotRequests(sources: SnapshotSources): RequestHandlers {
  return {
    // Encoded as well, though it travels whole: the page's next envelope builds on this answer.
    getSnapshot: page =>
      buildSnapshot(sources, snapshot => {
        encodeSnapshotFor(page, EVENT_CHANNELS.snapshot, stampSnapshotRevision(snapshot))
        return snapshot
      }),
    refresh: () => buildSnapshot(sources, stampSnapshotRevision),
  }
}
