/// <reference path="./raw-text.d.ts" />
import { statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { Database } from 'better-sqlite3'
import { flushContent } from '../base/flush'
import program from './empty-log.js?raw'
import type { Logger } from './logger'

/** What was deleted stands in the log that much longer. */
const LOOKED_AFTER_EVERY_MS = 10_000
/** Who has written nothing for so long will hardly do it just now. */
const QUIET_MS = 5000
const LONG_LOG_BYTES = 32 * 1024 * 1024
/** The thread leaves the head of the log and one page with its own head. */
const EMPTY_LOG_BYTES = 32 + 24 + 4096

const LONGEST_WORK_MS = 30_000

/** Looked for at once: later the application may have been removed or replaced while it runs. */
const sqlite = createRequire(import.meta.url).resolve('better-sqlite3')

/** The logs of the open files, by their connection. */
const logs = new WeakMap<Database, WriteAheadLog>()

/**
 * The log in which SQLite keeps changes until they are brought into the file. A busy disk takes seconds for that, so a thread
 * of its own does it: whoever writes never waits for the disk.
 */
export class WriteAheadLog {
  readonly #databasePath: string
  readonly #logger: Logger
  /** 1 while the thread uses the files. */
  readonly #isAtWork = new Int32Array(new SharedArrayBuffer(4))
  #looking: NodeJS.Timeout | undefined
  /** Settles when the thread that was started last has ended. */
  #emptied: Promise<unknown> | undefined
  /** Of the file to which the log belongs. */
  #inode: number | undefined

  constructor(databasePath: string, logger: Logger) {
    this.#databasePath = databasePath
    this.#logger = logger
  }

  lookAfter(connection: Database): void {
    // Else whoever makes the log too long empties it.
    connection.pragma('wal_autocheckpoint = 0')
    this.#inode = inodeOf(this.#databasePath)
    logs.set(connection, this)
    clearInterval(this.#looking)
    this.#looking = setInterval(() => this.#look(), LOOKED_AFTER_EVERY_MS).unref()
  }

  /** When it returns, the thread has let go of the files. */
  leave(): void {
    clearInterval(this.#looking)
    Atomics.wait(this.#isAtWork, 0, 1, LONGEST_WORK_MS)
  }

  /** Empties a long log now instead of at the next look. Resolves when no thread is at work, to false if it is still long. */
  async makeRoom(): Promise<boolean> {
    if (this.#isLong()) this.#look()
    await this.#emptied
    return !this.#isLong()
  }

  #isLong(): boolean {
    return (statSync(logOf(this.#databasePath), { throwIfNoEntry: false })?.size ?? 0) > LONG_LOG_BYTES
  }

  #look(): void {
    const file = logOf(this.#databasePath)
    const log = statSync(file, { throwIfNoEntry: false })
    if (this.#isAtWork[0] || !log?.size || log.size === EMPTY_LOG_BYTES) return
    // Who puts a backup in its place while the application runs wants it as it is.
    if (inodeOf(this.#databasePath) !== this.#inode) return
    const isQuiet = Date.now() - log.mtimeMs > QUIET_MS
    if (isQuiet || log.size > LONG_LOG_BYTES) this.#empty()
    // The power may fail before it is quiet.
    else flushContent(file).catch(() => {})
  }

  #empty(): void {
    this.#isAtWork[0] = 1
    const workerData = { sqlite, file: this.#databasePath, isAtWork: this.#isAtWork }
    const thread = new Worker(program, { eval: true, workerData }).on('error', error => {
      this.#isAtWork[0] = 0
      this.#logger.warn('[nuv][db] the log could not be emptied', error)
    })
    thread.unref()
    this.#emptied = new Promise(resolve => thread.on('exit', resolve))
  }
}

const inodeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.ino
const logOf = (databasePath: string) => `${databasePath}-wal`

/**
 * To be awaited between the steps of a large write in the background. Resolves to false if the log can't be emptied yet, as
 * on a full disk.
 */
export async function makeRoomInLog(connection: Database): Promise<boolean> {
  return logs.get(connection)?.makeRoom() ?? true
}
