import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import { BoundedMap } from '#shared/bounded-map'
import type { EmitAgentEvent } from '../events'
import { type ConversationRecordStore, withItem } from './record-store'

type RecordPatch = Parameters<ConversationRecordStore['patchRecord']>[1]

/**
 * For this many conversations, the main process remembers which items the pages have, and sends the record
 * only from the first changed item on. For any other conversation, the next event contains the whole record.
 */
const FOLLOWED_CONVERSATIONS = 2

interface AnnouncedRecordsOptions {
  records: ConversationRecordStore
  emit: EmitAgentEvent
  now(): string
}

/**
 * Changes the records of conversations and sends the changes to the pages, except for texts that are still
 * streaming.
 */
export class AnnouncedRecords {
  readonly #records: ConversationRecordStore
  readonly #emit: EmitAgentEvent
  readonly #now: () => string
  /** Items that the pages already have, by the id of their conversation. */
  readonly #announced = new BoundedMap<string, readonly HomeAgentTimelineItem[]>(FOLLOWED_CONVERSATIONS)

  constructor({ records, emit, now }: AnnouncedRecordsOptions) {
    this.#records = records
    this.#emit = emit
    this.#now = now
    records.tellChanges(record => this.#announceChange(record))
  }

  /** Returns the record of a conversation as pages get it: without texts that are still streaming. */
  async read(conversationId: string): Promise<HomeAgentConversationRecord | null> {
    const record = await this.#records.read(conversationId)
    return record && withoutGrowingTexts(record)
  }

  async upsert(conversationId: string, item: HomeAgentTimelineItem, patch?: RecordPatch): Promise<void> {
    await this.#records.upsertItem(conversationId, item, { ...patch, updatedAt: this.#now() })
  }

  async patch(conversationId: string, patch: RecordPatch): Promise<void> {
    await this.#records.patchRecord(conversationId, { ...patch, updatedAt: this.#now() })
  }

  /** Sends the whole record of a conversation, also to pages that have nothing of it yet. */
  announce(record: HomeAgentConversationRecord): void {
    this.#announced.delete(record.conversationId)
    this.#announceChange(record)
  }

  /**
   * Marks the record of a conversation as known to the page that gets it as a response. Later events for the
   * page contain only changes.
   */
  markAsSent(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
    this.#announced.set(record.conversationId, record.items)
    return record
  }

  // The steps of a running turn are shown at once and written to disk later.

  upsertStep(conversationId: string, item: HomeAgentTimelineItem, patch?: RecordPatch): Promise<void> {
    const updatedAt = this.#now()
    return this.#records.changeInMemory(conversationId, stored =>
      withItem(stored, conversationId, item, { ...patch, updatedAt }),
    )
  }

  /** Stores a streaming text without an event for the pages, which get its pieces anyway. */
  keepGrowingText(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    return this.#records.changeInMemory(conversationId, stored => withItem(stored, conversationId, item), {
      isTold: false,
    })
  }

  /** Changes items in a conversation's record. `change` has to return an unchanged item as it is. */
  changeItems(
    conversationId: string,
    change: (item: HomeAgentTimelineItem) => HomeAgentTimelineItem,
  ): Promise<void> {
    return this.#records.changeInMemory(conversationId, stored => {
      const items = stored?.items.map(change)
      const isChanged = items?.some((item, index) => item !== stored?.items[index])
      return stored && items && isChanged ? { ...stored, items, updatedAt: this.#now() } : stored
    })
  }

  /**
   * Adds the last item of a turn and marks the turn as ended. The pages learn this even if the record can't
   * be written.
   */
  async endRun(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    await this.upsertStep(conversationId, item, { activeRun: false })
    await this.#records.change(conversationId, record => record)
  }

  /**
   * Sends the record of a conversation from its first changed item on: sending all of a long one each time
   * would freeze the pages.
   */
  #announceChange(record: HomeAgentConversationRecord): void {
    const { conversationId, items } = record
    const announced = this.#announced.get(conversationId) ?? []
    const first = items.findIndex((item, index) => item !== announced[index] || isWaitingQuestion(item))
    const unchanged = first < 0 ? items.length : first
    this.#announced.set(conversationId, items)
    const changed = withoutGrowingTexts({ ...record, items: items.slice(unchanged) })
    this.#emit('agentConversationChanged', { conversationId, record: changed, unchanged })
  }
}

/**
 * Whether the item is a question that the user hasn't answered yet. Every event contains such questions,
 * since the event router looks for them there to show them to the user.
 */
const isWaitingQuestion = (item: HomeAgentTimelineItem) =>
  item.role === 'interaction' && item.status === 'pending'

/**
 * Empties texts that are still streaming: the pages get them piece by piece. The record has them only in case
 * of a crash.
 */
function withoutGrowingTexts(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
  const items = record.items.map(item =>
    item.role === 'assistant' && item.streaming ? { ...item, content: '' } : item,
  )
  return { ...record, items }
}
