import type { Page } from '#desktop/contract'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { PORTION, stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { RequestHandlers } from '../../base/requests'
import { encodeSnapshotFor } from '../../base/snapshot-encoders'
import { buildSnapshot, type SnapshotSources } from './build'

export function snapshotRequests(sources: SnapshotSources): RequestHandlers {
  const answer = (page: Page, held?: number) =>
    buildSnapshot(sources, snapshot =>
      encodeSnapshotFor(page, EVENT_CHANNELS.snapshot, stampSnapshotRevision(snapshot), {
        held,
        portion: PORTION.asked,
      }),
    )
  return {
    getSnapshot: (page, held = 0) => answer(page, held),
    refresh: page => answer(page),
  }
}
