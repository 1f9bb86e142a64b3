import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import type { EmitAgentEvent } from '../events'
import { closeRun } from './reconcile'
import { type ConversationRecordStore, withItem } from './record-store'

type RecordPatch = Parameters<ConversationRecordStore['patchRecord']>[1]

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
    this.announce(await this.#records.upsertItem(conversationId, item, { ...patch, updatedAt }))
  }

  /** With the last item of a turn. The pages learn that it is over also when the disk takes nothing more. */
  async endRun(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    try {
      await this.upsert(conversationId, item, { activeRun: false })
    } catch (error) {
      const stored = await this.#records.read(conversationId)
      const updatedAt = this.#now()
      if (stored) this.announce(withItem(closeRun(stored, updatedAt), item, { updatedAt }))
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
    if (record) this.announce(record)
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
    if (record && isChanged) this.announce(record)
  }

  announce(record: HomeAgentConversationRecord): void {
    const { conversationId } = record
    this.#emit('agentConversationChanged', { conversationId, record: withoutGrowingTexts(record) })
  }
}

/** Their pieces reach the pages by themselves: what the record has of them is for the case of a crash. */
function withoutGrowingTexts(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
  const items = record.items.map(item =>
    item.role === 'assistant' && item.streaming ? { ...item, content: '' } : item,
  )
  return { ...record, items }
}
