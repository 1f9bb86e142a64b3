import { appendFileSync, existsSync, mkdirSync, renameSync } from 'node:fs'
import path from 'node:path'
import Sqlite, { type Database } from 'better-sqlite3'
import { NewerDataError } from '../data/newer-data'
import type { Conversation } from '../data/records'
import { renameDamaged, type Store } from '../data/store'

export type ConversationHead = Omit<Conversation, 'messages' | 'feedback'>

/**
 * The newest `user_version` of the database file that this code can read. Raise it, and write it into the
 * file, when older versions would misread the file: they then leave it unchanged.
 */
const VERSION = 0

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS conversations (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL,
    title TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    feedback TEXT NOT NULL
  ) STRICT;
  CREATE INDEX IF NOT EXISTS conversations_of_account ON conversations (account, updated_at);
  CREATE TABLE IF NOT EXISTS messages (
    conversation TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    message TEXT NOT NULL,
    PRIMARY KEY (conversation, seq)
  ) STRICT, WITHOUT ROWID;`

/**
 * Stores the agent's conversations. They have a database of their own, because they grow without limit and
 * adding messages must not become slower. Every change is on disk when the method that makes it resolves.
 */
export class ConversationArchive {
  private database: Database | null = null
  private opening: Promise<void> | null = null

  constructor(
    private readonly store: Store,
    private readonly file = ':memory:',
  ) {}

  /**
   * Runs an operation in a transaction. If the file turns out to be damaged, replaces it and repeats the
   * operation.
   */
  async run<Result>(operation: (conversations: Conversations) => Result): Promise<Result> {
    await this.open()
    const runNow = () => {
      const database = this.database!
      return database.transaction(() => operation(new Conversations(database)))()
    }
    try {
      return runNow()
    } catch (error) {
      if (!tellsOfDamage(error)) throw error
      this.database!.close()
      // Make the next operation open the database again if replacing the damaged file fails.
      this.opening = null
      this.database = replaceDamaged(this.file)
      this.opening = Promise.resolve()
      return runNow()
    }
  }

  /**
   * Deletes a conversation from the file and from the log that SQLite keeps beside it, so that no text
   * remains on disk. False when there was none.
   */
  async delete(account: string, id: string): Promise<boolean> {
    const isDeleted = await this.run(conversations => conversations.delete(account, id))
    this.database!.pragma('wal_checkpoint(TRUNCATE)')
    return isDeleted
  }

  async close(): Promise<void> {
    await this.opening?.catch(() => {})
    this.database?.close()
  }

  /** Opens the database. The first operation does the same if this wasn't called before. */
  open(): Promise<void> {
    this.opening ??= this.prepare().catch(error => {
      this.opening = null
      throw error
    })
    return this.opening
  }

  private async prepare(): Promise<void> {
    const database = openOrReplace(this.file)
    try {
      await this.takeOver(database)
      this.database = database
    } catch (error) {
      database.close()
      throw error
    }
  }

  /**
   * Copies the conversations that older versions stored with the accounts into the database, then deletes
   * them from the accounts.
   */
  private async takeOver(database: Database): Promise<void> {
    const former = this.store.data.accounts.filter(({ conversations }) => conversations.length > 0)
    if (former.length === 0) return
    const conversations = new Conversations(database)
    database.transaction(() => {
      for (const { id, conversations: all } of former) for (const one of all) conversations.put(id, one)
    })()
    await this.store.change(() => {
      for (const account of this.store.data.accounts) account.conversations = []
    })
  }
}

const tellsOfDamage = (error: unknown) =>
  /^SQLITE_(CORRUPT|NOTADB)/.test(String((error as NodeJS.ErrnoException).code))

function openOrReplace(file: string): Database {
  try {
    return openDatabase(file)
  } catch (error) {
    if (!tellsOfDamage(error)) throw error
    return replaceDamaged(file)
  }
}

function openDatabase(file: string): Database {
  if (file !== ':memory:') createForOwner(file)
  const database = new Sqlite(file)
  try {
    if (Number(database.pragma('user_version', { simple: true })) > VERSION) throw new NewerDataError(file)
    database.pragma('journal_mode = WAL')
    database.pragma('synchronous = FULL')
    database.pragma('foreign_keys = ON')
    database.pragma('secure_delete = ON')
    database.exec(SCHEMA)
    return database
  } catch (error) {
    database.close()
    throw error
  }
}

/** Creates the database file for its owner alone. SQLite gives its log files the same permissions. */
function createForOwner(file: string): void {
  mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 })
  appendFileSync(file, '', { mode: 0o600 })
}

/** Renames a damaged database and creates a new one with every conversation that can still be read. */
function replaceDamaged(file: string): Database {
  const damagedFile = renameDamaged(file)
  // Rename the log of the damaged file, too: otherwise SQLite would apply it to the new file.
  for (const part of ['-wal', '-shm'])
    if (existsSync(file + part)) renameSync(file + part, damagedFile + part)
  const database = openDatabase(file)
  const damaged = new Sqlite(damagedFile)
  const [from, to] = [new Conversations(damaged), new Conversations(database)]
  database.transaction(() => {
    for (const [id, account] of readableIds(damaged)) {
      const conversation = attempt(() => from.find(account, id))
      if (conversation) to.put(account, conversation)
    }
  })()
  damaged.close()
  return database
}

/**
 * Finds the ids of the readable conversations, with their accounts. Reads the table from both ends, because a
 * damaged page hides the rows behind it.
 */
function readableIds(damaged: Database): Map<string, string> {
  const ids = new Map<string, string>()
  for (const order of ['ASC', 'DESC']) {
    attempt(() => {
      const rows = damaged.prepare<[], { id: string; account: string }>(
        `SELECT id, account FROM conversations NOT INDEXED ORDER BY rowid ${order}`,
      )
      for (const { id, account } of rows.iterate()) ids.set(id, account)
    })
  }
  return ids
}

function attempt<Result>(read: () => Result): Result | null {
  try {
    return read()
  } catch {
    return null
  }
}

export class Conversations {
  constructor(private readonly database: Database) {}

  list(account: string): (ConversationHead & { message_count: number })[] {
    return this.database
      .prepare<[string], ConversationHead & { message_count: number }>(
        `SELECT id, title, created_at, updated_at,
           (SELECT count(*) FROM messages WHERE conversation = id) AS message_count
         FROM conversations WHERE account = ? ORDER BY updated_at DESC`,
      )
      .all(account)
  }

  find(account: string, id: string): Conversation | null {
    const found = this.database
      .prepare<[string, string], ConversationHead & { feedback: string }>(
        'SELECT id, title, created_at, updated_at, feedback FROM conversations WHERE id = ? AND account = ?',
      )
      .get(id, account)
    if (!found) return null
    const messages = this.database
      .prepare<[string], string>('SELECT message FROM messages WHERE conversation = ? ORDER BY seq')
      .pluck()
      .all(id)
    return {
      ...found,
      messages: messages.map(text => JSON.parse(text)),
      feedback: JSON.parse(found.feedback),
    }
  }

  /** Stores a conversation. Its messages never change, so only new ones are added. */
  put(account: string, { messages, feedback, ...head }: Conversation): void {
    this.database
      .prepare(
        `INSERT INTO conversations (id, account, title, created_at, updated_at, feedback)
         VALUES (:id, :account, :title, :created_at, :updated_at, :feedback)
         ON CONFLICT (id) DO UPDATE
         SET title = excluded.title, updated_at = excluded.updated_at, feedback = excluded.feedback`,
      )
      .run({ ...head, account, feedback: JSON.stringify(feedback) })
    const add = this.database.prepare('INSERT OR IGNORE INTO messages VALUES (?, ?, ?)')
    for (const message of messages) add.run(head.id, message.seq, JSON.stringify(message))
  }

  /** Deletes a conversation. Returns false when the account has none with this id. */
  delete(account: string, id: string): boolean {
    const remove = this.database.prepare('DELETE FROM conversations WHERE id = ? AND account = ?')
    return remove.run(id, account).changes > 0
  }
}
