import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import type { Routes } from '../http/routes'

const dictionarySchema = z.object({ entries: z.array(z.string()) })

export function dictionaryRoutes(accounts: Accounts, store: Store): Routes {
  return {
    'GET /v1/me/dictionary': accounts.authorised((_, { account }) => ({
      json: { entries: account.dictionary },
    })),
    'PUT /v1/me/dictionary': accounts.authorised(async (call, { account }) => {
      const { entries } = parse(dictionarySchema, call.body)
      await store.change(() => {
        account.dictionary = entries
      })
      return { json: { entries } }
    }),
  }
}
