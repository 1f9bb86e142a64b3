import { expect, test, vi } from 'vitest'
import { openInMemoryDatabase } from '../database/connection'
import { PhrasesRepository } from '../database/phrases-repository'
import { SyncRun } from './sync-run'

const group = { sort_order: 1, created_at: '', updated_at: '', deleted_at: null, version: 1, name: '' }

test.each([
  ['new changes', (cursor: number) => [{ ...group, id: `${cursor}`, seq: cursor }], 500],
  ['nothing', () => [], 1],
])(
  'a synchronisation ends although the back end always announces more and sends %s',
  async (_, groupsAt, requests) => {
    const db = openInMemoryDatabase()
    const store = new PhrasesRepository(() => db)
    store.ensureAccountScope('ada@example.com')
    const fetchChanges = vi.fn(async (held: number) => {
      const groups = groupsAt(held + 1)
      return { phrases: [], groups, cursor: held + groups.length, has_more: true }
    })
    const task = { account: 'ada@example.com', throwIfOver() {} }
    await new SyncRun({ api: { fetchChanges, push: async () => [] }, store, task }).execute()
    expect(fetchChanges).toHaveBeenCalledTimes(requests)
    expect(store.readMeta().cursor).toBe(requests === 1 ? 0 : requests)
    db.close()
  },
)
