import type { AccountResult } from '../account/requests'
import type { DictationStats, DictationStatsQuery } from './records'

export interface StatisticsRequests {
  getDictationStats(query?: DictationStatsQuery): AccountResult<{ stats: DictationStats }>
  /** Takes a PNG as a data URL. */
  copyStatsImage(dataUrl: string): { ok: boolean }
  /** Asks the user for the file. */
  saveStatsImage(request: { dataUrl: string; defaultName: string }): { ok: boolean; canceled?: true }
}
