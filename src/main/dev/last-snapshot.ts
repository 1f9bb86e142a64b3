import type { AppSnapshot } from '#shared/snapshot/records'
import { buildSnapshot } from '../base/host'
import { mainState } from '../base/state'

/** Adds a snapshot to a response: the last one that the pages got, or a new one if they have got none yet. */
export async function withLastSnapshot<Answer extends object>(
  answer: Answer,
): Promise<Answer & { ok: true; snapshot: AppSnapshot }> {
  return { ok: true, ...answer, snapshot: mainState.lastBroadcastedSnapshot ?? (await buildSnapshot()) }
}
