import { z } from 'zod'
import type { Accounts, Caller } from '../accounts/accounts'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Call, Reply, Routes } from '../http/routes'
import type { BackendSettings } from '../settings'
import { PhraseLedger } from './phrase-ledger'

const MAX_OPERATIONS = 200

const times = { sort_order: z.number(), created_at: z.string(), updated_at: z.string() }
const editBase = z.number().int().nullable()
const phraseFields = {
  group_id: z.string().nullable(),
  text: z.string(),
  shortcut: z.string().nullable(),
  is_pinned: z.boolean(),
  ...times,
}
const groupFields = { name: z.string(), ...times }
const phraseSchema = z.object({ ...phraseFields, base_version: editBase })
const groupSchema = z.object({ ...groupFields, base_version: editBase })

const id = z.string().min(1)
const operationSchema = z.discriminatedUnion('op', [
  z.object({ op: z.literal('put_group'), id, ...groupFields, base_version: editBase }),
  z.object({ op: z.literal('delete_group'), id, base_version: z.number().int() }),
  z.object({ op: z.literal('put_phrase'), id, ...phraseFields, base_version: editBase }),
  z.object({ op: z.literal('delete_phrase'), id, base_version: z.number().int() }),
])
type Operation = z.infer<typeof operationSchema>

const batchSchema = z.object({ operations: z.array(operationSchema).max(MAX_OPERATIONS) })
const pageSchema = z.object({
  cursor: z.coerce.number().int().min(0).default(0),
  limit: z.coerce.number().int().min(1).max(200).default(100),
})
const baseSchema = z.object({ base_version: z.coerce.number().int() })

export function phraseRoutes(accounts: Accounts, store: Store, settings: BackendSettings): Routes {
  const ledgerOf = ({ account }: Caller) => new PhraseLedger(account, settings.phraseLimit)

  const saved = (change: (call: Call, ledger: PhraseLedger) => unknown) =>
    accounts.authorised(
      async (call, caller): Promise<Reply> => ({
        json: await store.change(() => change(call, ledgerOf(caller))),
      }),
    )

  return {
    'GET /v1/phrases/changes': accounts.authorised((call, caller) => {
      const { cursor, limit } = parse(pageSchema, Object.fromEntries(call.query))
      return { json: ledgerOf(caller).changesAfter(cursor, limit) }
    }),

    'POST /v1/phrases/batch': saved((call, ledger) => ({
      results: parse(batchSchema, call.body).operations.map((operation, index) => ({
        index,
        op: operation.op,
        id: operation.id,
        ...outcomeOf(() => apply(ledger, operation)),
      })),
    })),

    'PUT /v1/phrases/:id': saved((call, ledger) =>
      apply(ledger, { op: 'put_phrase', id: call.params.id!, ...parse(phraseSchema, call.body) }),
    ),
    'DELETE /v1/phrases/:id': saved((call, ledger) =>
      apply(ledger, { op: 'delete_phrase', id: call.params.id!, ...baseOf(call) }),
    ),
    'PUT /v1/phrase-groups/:id': saved((call, ledger) =>
      apply(ledger, { op: 'put_group', id: call.params.id!, ...parse(groupSchema, call.body) }),
    ),
    'DELETE /v1/phrase-groups/:id': saved((call, ledger) =>
      apply(ledger, { op: 'delete_group', id: call.params.id!, ...baseOf(call) }),
    ),
  }
}

const baseOf = (call: Call) => parse(baseSchema, Object.fromEntries(call.query))

function apply(ledger: PhraseLedger, operation: Operation) {
  switch (operation.op) {
    case 'put_phrase': {
      const { op, base_version, ...phrase } = operation
      return { phrase: ledger.put('phrase', phrase, base_version) }
    }
    case 'put_group': {
      const { op, base_version, ...group } = operation
      return { group: ledger.put('group', group, base_version) }
    }
    case 'delete_phrase':
      return { phrase: ledger.delete('phrase', operation.id, operation.base_version) }
    case 'delete_group':
      return { group: ledger.delete('group', operation.id, operation.base_version) }
  }
}

/** The result of one operation of a batch. An operation that is refused doesn't stop the others. */
function outcomeOf(change: () => object) {
  try {
    return { status: 200, ...change() }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { status: error.status, error: error.body.error }
  }
}
