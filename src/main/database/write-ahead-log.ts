/// <reference path="./raw-text.d.ts" />
import { statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { Database } from 'better-sqlite3'
import { flushContent } from '../base/flush'
import program from './empty-log.js?raw'
import type { Logger } from './logger'

/** Time between two checks of the log. Deleted texts stay readable in the log for that much longer. */
const CHECK_INTERVAL_MS = 10_000
/** After this time without a write, the log is emptied: another write is then unlikely to follow at once. */
const QUIET_MS = 5000
const LONG_LOG_BYTES = 32 * 1024 * 1024
/** Size of a log that the worker thread has emptied: the header of the log, and one page with its header. */
const EMPTY_LOG_BYTES = 32 + 24 + 4096

const LONGEST_WORK_MS = 30_000

/** Path of the SQLite package, resolved early: the application can be removed or replaced while it runs. */
const sqlite = createRequire(import.meta.url).resolve('better-sqlite3')

/** The write-ahead log of each open connection. */
const logs = new WeakMap<Database, WriteAheadLog>()

/**
 * Transfers SQLite's write-ahead log into the database file. That takes seconds on a busy disk, so a worker
 * thread does it, and writes hardly ever wait for the disk.
 */
export class WriteAheadLog {
  readonly #databasePath: string
  readonly #logger: Logger
  /** 1 while the worker thread uses the database files. */
  readonly #isAtWork = new Int32Array(new SharedArrayBuffer(4))
  #timer: NodeJS.Timeout | undefined
  /** Resolves when the worker thread that was started last has exited. */
  #emptied: Promise<unknown> | undefined
  /** Inode of the database file to which the log belongs. */
  #inode: number | undefined

  constructor(databasePath: string, logger: Logger) {
    this.#databasePath = databasePath
    this.#logger = logger
  }

  watch(connection: Database): void {
    // Turns off SQLite's own checkpoints: the write that makes the log too long would have to wait for one.
    connection.pragma('wal_autocheckpoint = 0')
    this.#inode = inodeOf(this.#databasePath)
    logs.set(connection, this)
    clearInterval(this.#timer)
    this.#timer = setInterval(() => this.#check(), CHECK_INTERVAL_MS).unref()
  }

  /**
   * Stops checking the log, and waits up to LONGEST_WORK_MS until the worker thread no longer uses the files.
   */
  stop(): void {
    clearInterval(this.#timer)
    Atomics.wait(this.#isAtWork, 0, 1, LONGEST_WORK_MS)
  }

  /** Empties a long log at once. Resolves when no worker thread runs, to false if the log is still long. */
  async makeRoom(): Promise<boolean> {
    if (this.#isLong()) this.#check()
    await this.#emptied
    return !this.#isLong()
  }

  #isLong(): boolean {
    return (statSync(logOf(this.#databasePath), { throwIfNoEntry: false })?.size ?? 0) > LONG_LOG_BYTES
  }

  #check(): void {
    const file = logOf(this.#databasePath)
    const log = statSync(file, { throwIfNoEntry: false })
    if (this.#isAtWork[0] || !log?.size || log.size === EMPTY_LOG_BYTES) return
    // If the user has replaced the file by a backup while the application runs, leave the backup unchanged.
    if (inodeOf(this.#databasePath) !== this.#inode) return
    const isQuiet = Date.now() - log.mtimeMs > QUIET_MS
    if (isQuiet || log.size > LONG_LOG_BYTES) this.#empty()
    // If the log isn't emptied yet, flush it to the disk, since the power may fail before it is.
    else flushContent(file).catch(() => {})
  }

  #empty(): void {
    this.#isAtWork[0] = 1
    const workerData = { sqlite, file: this.#databasePath, isAtWork: this.#isAtWork }
    const thread = new Worker(program, { eval: true, workerData }).on('error', error => {
      this.#isAtWork[0] = 0
      this.#logger.warn('[nuv][db] the write-ahead log could not be emptied', error)
    })
    thread.unref()
    this.#emptied = new Promise(resolve => thread.on('exit', resolve))
  }
}

const inodeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.ino
const logOf = (databasePath: string) => `${databasePath}-wal`

/**
 * Empties the write-ahead log if it is long. A large write in the background awaits this between its steps.
 * Resolves to false if the log can't be emptied yet, for example on a full disk.
 */
export async function makeRoomInLog(connection: Database): Promise<boolean> {
  return logs.get(connection)?.makeRoom() ?? true
}
