import { readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import {
  type HomeAgentConversationRecord,
  type HomeAgentTimelineItem,
  homeAgentConversationRecordSchema,
} from '#shared/agent/records'
import { BoundedMap } from '#shared/bounded-map'
import { JsonFileStore } from '../../base/json-file-store'
import { KeyedMutex } from '../../base/keyed-mutex'

type RecordPatch = Partial<
  Pick<HomeAgentConversationRecord, 'title' | 'lastServerSeq' | 'activeRun' | 'updatedAt'>
>

const EXTENSION = '.json'
const REMEMBERED_RECORDS = 2

/** What pages show of each conversation: one file for each, changed by one caller at a time. */
export class ConversationRecordStore {
  readonly #folder: string
  readonly #locks = new KeyedMutex()
  /** As they were last changed. A turn changes its record many times, and a long one takes a while to read. */
  readonly #changed = new BoundedMap<string, HomeAgentConversationRecord>(REMEMBERED_RECORDS)

  constructor(folder: string) {
    this.#folder = folder
  }

  file(conversationId: string): string {
    return path.join(this.#folder, encodeURIComponent(conversationId) + EXTENSION)
  }

  /** Null when there is nothing that can be read. */
  async read(conversationId: string): Promise<HomeAgentConversationRecord | null> {
    return this.#changed.get(conversationId) ?? this.#readFile(this.file(conversationId)).catch(() => null)
  }

  async write(record: HomeAgentConversationRecord): Promise<void> {
    await this.change(record.conversationId, () => record)
  }

  /** The newest first. */
  async list(): Promise<HomeAgentConversationRecord[]> {
    const names = await readdir(this.#folder).catch(ignoreMissing([]))
    const files = names.filter(name => name.endsWith(EXTENSION)).map(name => path.join(this.#folder, name))
    const records = await Promise.all(files.map(file => this.#readFile(file).catch(() => null)))
    return records.filter(record => record !== null).sort((a, b) => b.updatedAt.localeCompare(a.updatedAt))
  }

  /** With what a killed process or a damaged disk has left of it beside its file. False when there was none. */
  delete(conversationId: string): Promise<boolean> {
    return this.#locks.runExclusive(conversationId, async () => {
      this.#changed.delete(conversationId)
      const file = path.basename(this.file(conversationId))
      const names = await readdir(this.#folder).catch(ignoreMissing([]))
      const own = names.filter(name => name.startsWith(file))
      await Promise.all(own.map(name => rm(path.join(this.#folder, name))))
      return own.includes(file)
    })
  }

  upsertItem(
    conversationId: string,
    item: HomeAgentTimelineItem,
    patch: RecordPatch = {},
  ): Promise<HomeAgentConversationRecord> {
    return this.change(conversationId, stored =>
      withItem(stored ?? homeAgentConversationRecordSchema.parse({ conversationId }), item, patch),
    )
  }

  /** Null when there is no record to change. */
  patchRecord(conversationId: string, patch: RecordPatch): Promise<HomeAgentConversationRecord | null> {
    return this.change(conversationId, record => record && patched(record, patch))
  }

  /**
   * A change that answers what it was given writes nothing. A file that can't be read for the moment fails the change:
   * taken for none, it would be written over.
   */
  change<Changed extends HomeAgentConversationRecord | null>(
    conversationId: string,
    change: (record: HomeAgentConversationRecord | null) => Changed,
  ): Promise<Changed> {
    return this.#locks.runExclusive(conversationId, async () => {
      const file = this.file(conversationId)
      const stored = this.#changed.get(conversationId) ?? (await this.#readFile(file))
      const changed = change(stored)
      if (changed !== stored) await jsonFile(file).write(changed)
      if (changed) this.#changed.set(conversationId, changed)
      return changed
    })
  }

  /** Null when it is missing or damaged. */
  #readFile(file: string): Promise<HomeAgentConversationRecord | null> {
    return jsonFile(file).read({ repair: false })
  }
}

const jsonFile = (file: string) => new JsonFileStore(file, homeAgentConversationRecordSchema.nullable(), null)

/** An item that is there already is replaced in its place. */
export function withItem(
  record: HomeAgentConversationRecord,
  item: HomeAgentTimelineItem,
  patch: RecordPatch,
): HomeAgentConversationRecord {
  const isThere = record.items.some(({ id }) => id === item.id)
  const items = isThere
    ? record.items.map(other => (other.id === item.id ? item : other))
    : [...record.items, item]
  return patched({ ...record, items }, patch)
}

function patched(
  record: HomeAgentConversationRecord,
  {
    title = record.title,
    lastServerSeq = record.lastServerSeq,
    activeRun = record.activeRun,
    updatedAt = record.updatedAt,
  }: RecordPatch,
): HomeAgentConversationRecord {
  return { ...record, title, lastServerSeq, activeRun, updatedAt }
}

function ignoreMissing<Answer>(answer: Answer) {
  return (error: NodeJS.ErrnoException): Answer => {
    if (error.code === 'ENOENT') return answer
    throw error
  }
}
