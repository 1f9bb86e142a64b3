import type { AccountResult } from '../account/requests'
import type { DictationStats, DictationStatsQuery } from './records'

export interface StatisticsRequests {
  getDictationStats(query?: DictationStatsQuery): AccountResult<{ stats: DictationStats }>
  /** Copies an image to the clipboard. `dataUrl` contains a PNG. */
  copyStatsImage(dataUrl: string): { ok: boolean }
  /** Saves an image to a file that the user chooses. */
  saveStatsImage(request: { dataUrl: string; defaultName: string }): { ok: boolean; canceled?: true }
}
