import { localTimeZone, MAX_STATS_DAYS } from '#shared/statistics/records'
import type { PageApi } from '../base/bridge/desktop-api'
import type { StatsStore } from './stats-reducer'

/** Translation key of the error message. */
const LOAD_FAILED = '加载使用统计失败'

/** Loads the statistics of a year. Only the response to the newest request counts. */
export async function loadStats(
  api: Pick<PageApi, 'getDictationStats'>,
  store: StatsStore,
  syncedSessionId?: string,
): Promise<void> {
  const requestId = store.read().nextRequestId
  store.send({ type: 'begin_load', syncedSessionId })
  try {
    const answer = await api.getDictationStats({ tz: localTimeZone(), days: MAX_STATS_DAYS })
    if (answer.ok) store.send({ type: 'load_succeeded', requestId, stats: answer.stats })
    else store.send({ type: 'load_failed', requestId, message: answer.message || LOAD_FAILED })
  } catch (error) {
    console.error('[nuv-renderer] getDictationStats failed', error)
    store.send({ type: 'load_failed', requestId, message: LOAD_FAILED })
  }
}
