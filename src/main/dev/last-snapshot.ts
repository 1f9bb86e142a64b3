import type { AppSnapshot } from '#shared/snapshot/records'
import { buildSnapshot } from '../base/host'
import { mainState } from '../base/state'

/** Adds the snapshot that the pages have now to a response, without sending them a new one. */
export async function withLastSnapshot<Answer extends object>(
  answer: Answer,
): Promise<Answer & { ok: true; snapshot: AppSnapshot }> {
  return { ok: true, ...answer, snapshot: mainState.lastBroadcastedSnapshot ?? (await buildSnapshot()) }
}
