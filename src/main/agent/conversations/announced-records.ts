import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import type { EmitAgentEvent } from '../events'
import type { ConversationRecordStore } from './record-store'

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

  read(conversationId: string): Promise<HomeAgentConversationRecord | null> {
    return this.#records.read(conversationId)
  }

  async write(record: HomeAgentConversationRecord): Promise<void> {
    await this.#records.write(record)
    this.announce(record)
  }

  async upsert(conversationId: string, item: HomeAgentTimelineItem, patch?: RecordPatch): Promise<void> {
    const updatedAt = this.#now()
    this.announce(await this.#records.upsertItem(conversationId, item, { ...patch, updatedAt }))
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
    this.#emit('agentConversationChanged', { conversationId: record.conversationId, record })
  }
}
