import { copyFile, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { Mutex } from 'async-mutex'
import type { z } from 'zod'

const nodeFileOperations = { copyFile, mkdir, readFile, rename, rm, writeFile, sleep }
export type FileOperations = typeof nodeFileOperations

// What Windows answers while a virus scanner or an indexer holds a file for a moment.
const RENAME_RETRY_CODES = ['EPERM', 'EBUSY', 'EACCES']
const RENAME_MAX_ATTEMPTS = 6
const RENAME_BASE_DELAY_MS = 15

interface JsonFileStoreOptions<Content> {
  /** For a file that holds a list: checks one element, so that a damaged list keeps its good ones. */
  itemSchema?: z.ZodType
  /** For other files: makes new content of damaged content, or of undefined where nothing could be parsed. */
  salvage?: (stored: unknown) => Content
  files?: Partial<FileOperations>
}

/**
 * One small JSON file. Reads and writes run one after another, a write replaces the file as a whole, and
 * content that cannot be used is kept beside the file before anything takes its place.
 */
export class JsonFileStore<Content> {
  readonly #filePath: string
  readonly #schema: z.ZodType<Content>
  readonly #defaults: Content
  readonly #itemSchema: z.ZodType | undefined
  readonly #salvage: (stored: unknown) => Content
  readonly #files: FileOperations
  readonly #queue = new Mutex()
  #lastWrite: Promise<unknown> = Promise.resolve()
  /** The file holds content that no longer reads and of which no copy exists yet. */
  #needsCopy = false

  constructor(
    filePath: string,
    schema: z.ZodType<Content>,
    defaults: Content,
    { itemSchema, salvage, files }: JsonFileStoreOptions<Content> = {},
  ) {
    this.#filePath = filePath
    this.#schema = schema
    this.#defaults = defaults
    this.#itemSchema = itemSchema
    this.#salvage = salvage ?? (stored => this.#salvageItems(stored) ?? this.#copyOfDefaults())
    this.#files = { ...nodeFileOperations, ...files }
  }

  /** Without `repair` nothing on disk is touched. */
  read({ repair = true } = {}): Promise<Content> {
    return this.#queue.runExclusive(() => this.#readNow(repair))
  }

  write(content: Content): Promise<Content> {
    const written = this.#queue.runExclusive(() => this.#writeNow(content))
    this.#lastWrite = written
    return written
  }

  /** Finishes with the last write, also when more are asked for meanwhile. */
  async flush(): Promise<void> {
    let awaited: Promise<unknown>
    do {
      awaited = this.#lastWrite
      await awaited
    } while (awaited !== this.#lastWrite)
  }

  async #readNow(repair: boolean): Promise<Content> {
    let text: string
    try {
      text = await this.#files.readFile(this.#filePath, 'utf8')
    } catch (error) {
      if (!isMissingFileError(error)) throw error
      return repair ? this.#writeBack(this.#copyOfDefaults()) : this.#copyOfDefaults()
    }
    const stored = parseJson(text)
    const checked = stored && this.#schema.safeParse(stored.value)
    if (checked?.success) {
      const isFine = !repair || JSON.stringify(checked.data) === JSON.stringify(stored?.value)
      return isFine ? checked.data : this.#writeBack(checked.data)
    }
    if (!repair) return this.#copyOfDefaults()
    this.#needsCopy = true
    return this.#writeBack(this.#salvage(stored?.value))
  }

  #copyOfDefaults(): Content {
    return structuredClone(this.#defaults)
  }

  #salvageItems(stored: unknown): Content | undefined {
    if (!Array.isArray(stored) || !Array.isArray(this.#defaults)) return undefined
    const itemSchema = this.#itemSchema
    if (!itemSchema) {
      console.warn(
        `[nuv] ${this.#filePath}: array validation failed but no itemSchema was provided — skipping per-item salvage`,
      )
      return undefined
    }
    const total = stored.length
    const kept = stored.filter(item => itemSchema.safeParse(item).success)
    if (kept.length === 0) {
      console.error(
        `[nuv] ${this.#filePath}: all ${total} entries corrupt — quarantined to .broken and reset`,
      )
      return undefined
    }
    console.warn(
      `[nuv] ${this.#filePath}: salvaged ${kept.length}/${total} entries (${total - kept.length} corrupt)`,
    )
    return this.#schema.safeParse(kept).data
  }

  // What was read is good whether or not the disk takes the tidied form: the next write brings it anyway.
  async #writeBack(content: Content): Promise<Content> {
    try {
      return await this.#writeNow(content)
    } catch (error) {
      console.warn(`[nuv] ${this.#filePath}: could not be written back`, error)
      return content
    }
  }

  async #writeNow(content: Content): Promise<Content> {
    const checked = this.#schema.parse(content)
    await this.#files.mkdir(path.dirname(this.#filePath), { recursive: true })
    if (this.#needsCopy) await this.#copyBrokenFile()
    // Always the same: what a killed process leaves is replaced by the next write.
    const temporaryPath = `${this.#filePath}.tmp`
    try {
      // Flushed first, or a power failure could leave the new name on an empty file.
      await this.#files.writeFile(temporaryPath, JSON.stringify(checked, null, 2), { flush: true })
      await this.#renameWithRetry(temporaryPath, this.#filePath)
    } catch (error) {
      await this.#files.rm(temporaryPath, { force: true }).catch(() => {})
      throw error
    }
    return checked
  }

  async #copyBrokenFile(): Promise<void> {
    const stamp = new Date().toISOString().replace(/[:.]/g, '-')
    try {
      await this.#files.copyFile(this.#filePath, `${this.#filePath}.broken-${stamp}`)
    } catch (error) {
      if (!isMissingFileError(error)) throw error
    }
    this.#needsCopy = false
  }

  async #renameWithRetry(from: string, to: string): Promise<void> {
    for (let attempt = 1; ; attempt += 1) {
      try {
        return await this.#files.rename(from, to)
      } catch (error) {
        if (attempt === RENAME_MAX_ATTEMPTS || !RENAME_RETRY_CODES.includes(errorCode(error))) throw error
        await this.#files.sleep(RENAME_BASE_DELAY_MS * 2 ** (attempt - 1))
      }
    }
  }
}

function parseJson(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return undefined
  }
}

function isMissingFileError(error: unknown): boolean {
  return errorCode(error) === 'ENOENT'
}

function errorCode(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : ''
}
