import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import { parse } from '../http/read-body'
import type { Routes } from '../http/routes'
import { statisticsOf } from './statistics'

const querySchema = z.object({
  tz: z.string().max(64).refine(isTimeZone, 'There is no such time zone.').default('UTC'),
  days: z.coerce.number().int().min(1).max(366).default(366),
})

export function statisticsRoutes(accounts: Accounts): Routes {
  return {
    'GET /v1/me/stats': accounts.authorised((call, { account }) => {
      const { tz, days } = parse(querySchema, Object.fromEntries(call.query))
      return { json: statisticsOf(account.dictations, tz, days) }
    }),
  }
}

function isTimeZone(name: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}
