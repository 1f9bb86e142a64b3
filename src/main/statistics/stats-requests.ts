import {
  type DictationStatsQuery,
  dictationStatsQuerySchema,
  dictationStatsSchema,
} from '#shared/statistics/records'
import type { AuthorizedClient } from '../backend/authorized-client'
import { readReply } from '../backend/backend-reply'
import { answerWith, failure } from '../backend/results'
import { getDemoWorkspace } from '../base/demo-state'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'

export interface StatsAccount {
  client: Pick<AuthorizedClient, 'request'>
  /** Loads the user's profile again: it may be as old as the access token, which had to be renewed. */
  refreshProfile: () => void
}

const statsReplySchema = dictationStatsSchema.extend({ daily: dictationStatsSchema.shape.daily.default([]) })

/** Answers requests for the statistics of the user's dictations, which the back end counts. */
export function statsRequests(account: StatsAccount): Pick<RequestHandlers, 'getDictationStats'> {
  return {
    async getDictationStats(_page, input = {}) {
      const query = dictationStatsQuerySchema.safeParse(input)
      if (!query.success) return failure('validation_error:stats_query', mt('加载使用统计失败'))
      const demo = getDemoWorkspace()
      if (demo) return { ok: true, stats: demo.statistics(query.data) }
      return answerWith(
        'get-dictation-stats',
        () => fetchDictationStats(account, query.data),
        stats => ({ stats }),
      )
    },
  }
}

async function fetchDictationStats(
  { client, refreshProfile }: StatsAccount,
  { tz, days }: DictationStatsQuery,
) {
  const query = new URLSearchParams()
  if (tz) query.set('tz', tz)
  if (days !== undefined) query.set('days', String(days))
  const path = query.size > 0 ? `/v1/me/stats?${query}` : '/v1/me/stats'
  return readReply(await client.request(path, { onRefreshed: refreshProfile }), statsReplySchema)
}
