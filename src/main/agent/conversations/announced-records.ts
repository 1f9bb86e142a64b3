import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import { BoundedMap } from '#shared/bounded-map'
import type { EmitAgentEvent } from '../events'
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
    records.tellChanges(record => this.#announceChange(record))
  }

  /** As pages take it. */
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

  /** Also to pages that have nothing of it yet. */
  announce(record: HomeAgentConversationRecord): void {
    this.#announced.delete(record.conversationId)
    this.#announceChange(record)
  }

  /** For a page that gets the whole record as an answer: of what follows it needs the changes only. */
  handOut(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
    this.#announced.set(record.conversationId, record.items)
    return record
  }

  // While a turn runs, its steps are shown at once, and written at leisure.

  upsertStep(conversationId: string, item: HomeAgentTimelineItem, patch?: RecordPatch): Promise<void> {
    const updatedAt = this.#now()
    return this.#records.changeInMemory(conversationId, stored =>
      withItem(stored, conversationId, item, { ...patch, updatedAt }),
    )
  }

  /** For a text that the pages see grow anyway. */
  keepGrowingText(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    return this.#records.changeInMemory(conversationId, stored => withItem(stored, conversationId, item), {
      isTold: false,
    })
  }

  /** The change answers the item itself where it leaves it as it is. */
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

  /** With the last item of a turn. The pages learn that it is over also when the disk takes nothing more. */
  async endRun(conversationId: string, item: HomeAgentTimelineItem): Promise<void> {
    await this.upsertStep(conversationId, item, { activeRun: false })
    await this.#records.change(conversationId, record => record)
  }

  /** What the pages have already stays out of it, mostly: a long conversation would hold them up. */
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

/** Whoever brings it to the user looks for it in every change. */
const isWaitingQuestion = (item: HomeAgentTimelineItem) =>
  item.role === 'interaction' && item.status === 'pending'

/** Their pieces reach the pages by themselves: what the record has of them is for the case of a crash. */
function withoutGrowingTexts(record: HomeAgentConversationRecord): HomeAgentConversationRecord {
  const items = record.items.map(item =>
    item.role === 'assistant' && item.streaming ? { ...item, content: '' } : item,
  )
  return { ...record, items }
}
