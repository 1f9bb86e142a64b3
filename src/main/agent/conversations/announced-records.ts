import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import { BoundedMap } from '#shared/bounded-map'
import type { EmitAgentEvent } from '../events'
import { closeRun } from './reconcile'
import { type ConversationRecordStore, withItem } from './record-store'

type RecordPatch = Parameters<ConversationRecordStore['patchRecord']>[1]

/** The others are sent whole once more. */
const FOLLOWED_CONVERSATIONS = 2

interface AnnouncedRecordsOptions {
  records: ConversationRecordStore
  emit: EmitAgentEvent
  now(): string
}

/** The records of the conversations; the pages hear of every change. */
export class AnnouncedRecords {
  readonly #records: ConversationRecordStore
  readonly #emit: EmitAgentEvent
  readonly #now: () => string
  /** What the pages have. */
  readonly #announced = new BoundedMap<string, readonly HomeAgentTimelineItem[]>(FOLLOWED_CONVERSATIONS)

  constructor({ records, emit, now }: AnnouncedRecordsOptions) {
    this.#records = records
    this.#emit = emit
    this.#now = now
  }

  /** As pages take it. */
  async read(conversationId: string): Promise<HomeAgentConversationRecord | null> {
    const record = await this.#records.read(conversationId)
    return record && withoutGrowingTexts(record)
  }

  async write(record: HomeAgentConversationRecord): Promise<void> {
    await this.#records.write(record)
    this.announce(record)
  }

  async upsert(conversationId: string, item: HomeAgentTimelineItem, patch?: RecordPatch): Promise<void> {
    const updatedAt = this.#now()
    this.announceChange(await this.#records.upsertItem(conversationId, item, { ...patch, updatedAt }))
  }

  /** With the last item of a turn. The pages learn that it is over also when the disk takes nothing more. */
  async endRun(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    try {
      await this.upsert(conversationId, item, { activeRun: false })
    } catch (error) {
      const stored = await this.#records.read(conversationId)
      const updatedAt = this.#now()
      if (stored) this.announceChange(withItem(closeRun(stored, updatedAt), item, { updatedAt }))
      throw error
    }
  }

  /** For a text that the pages see grow anyway. */
  async keepGrowingText(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    await this.#records.upsertItem(conversationId, item)
  }

  async patch(conversationId: string, patch: RecordPatch): Promise<void> {
    const updatedAt = this.#now()
    const record = await this.#records.patchRecord(conversationId, { ...patch, updatedAt })
    if (record) this.announceChange(record)
  }

  /** The change answers the item itself where it leaves it as it is. */
  async changeItems(
    conversationId: string,
    change: (item: HomeAgentTimelineItem) => HomeAgentTimelineItem,
  ): Promise<void> {
    let isChanged = false
    const record = await this.#records.change(conversationId, stored => {
      const items = stored?.items.map(change)
      isChanged = items?.some((item, index) => item !== stored?.items[index]) ?? false
      return stored && items && isChanged ? { ...stored, items, updatedAt: this.#now() } : stored
    })
    if (record && isChanged) this.announceChange(record)
  }

  /** Also to pages that have nothing of it yet. */
  announce(record: HomeAgentConversationRecord): void {
    this.#announced.delete(record.conversationId)
    this.announceChange(record)
  }

  /** Only the last turn changes, mostly: pages that follow the conversation have the others. */
  announceChange(record: HomeAgentConversationRecord): void {
    const { conversationId, items } = record
    const announced = this.#announced.get(conversationId)
    const lastTurn = Math.max(
      0,
      items.findLastIndex(({ role }) => role === 'user'),
    )
    const isKnown = announced && items.slice(0, lastTurn).every((item, index) => item === announced[index])
    const unchanged = isKnown ? lastTurn : 0
    this.#announced.set(conversationId, items)
    const changed = withoutGrowingTexts({ ...record, items: items.slice(unchanged) })
    this.#emit('agentConversationChanged', { conversationId, record: changed, unchanged })
  }
}

/** Their pieces reach the pages by themselves: what the record has of them is for the case of a crash. */
function withoutGrowingTexts(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
  const items = record.items.map(item =>
    item.role === 'assistant' && item.streaming ? { ...item, content: '' } : item,
  )
  return { ...record, items }
}
