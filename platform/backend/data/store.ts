import { randomBytes } from 'node:crypto'
import { renameSync } from 'node:fs'
import { mkdir, open, readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { NewerDataError } from './newer-data'
import { type BackendData, backendDataSchema, VERSION } from './records'

/**
 * The accounts with their data, except conversations with the agent: in memory and, if there is one, in a
 * file that only its owner can read.
 */
export class Store {
  private writing = Promise.resolve()
  private next: Promise<void> | null = null
  private readonly changes = new Mutex()

  private constructor(
    readonly data: BackendData,
    private readonly file?: string,
    /** Where the previous file was moved to because it was damaged. The store has started with a new one. */
    readonly damagedFile?: string,
  ) {}

  static async open(file?: string): Promise<Store> {
    if (!file) return new Store(newData())
    const text = await readIfThere(file)
    if (text === null) return new Store(newData(), file)
    const stored = parseJson(text)
    const data = backendDataSchema.safeParse(stored).data
    if (data) return new Store(data, file)
    const { version } = versionSchema.parse(stored)
    if (version > VERSION) throw new NewerDataError(file)
    return new Store(newData(), file, renameDamaged(file))
  }

  /**
   * Makes a change and saves it. If saving fails, the change is undone, so that the caller can try again.
   * Earlier changes may be undone before `change` runs, so `change` has to look up its records itself; the
   * account objects stay the same.
   */
  change<T>(change: () => T): Promise<T> {
    return this.changes.runExclusive(async () => {
      const before = this.data.accounts.map(account => ({ account, copy: structuredClone(account) }))
      try {
        const result = change()
        await this.save()
        return result
      } catch (error) {
        this.data.accounts = before.map(({ account, copy }) => Object.assign(account, copy))
        throw error
      }
    })
  }

  /** Resolves when the data as it is now is in the file. Calls during a write share the next write. */
  save(): Promise<void> {
    const { file } = this
    if (!file) return Promise.resolve()
    this.next ??= this.writing
      .catch(() => {})
      .then(() => {
        this.next = null
        this.writing = writeData(file, this.data)
        return this.writing
      })
    return this.next
  }
}

/** Reads the version of a data file; 0 for a file that isn't one. */
const versionSchema = z.object({ version: z.number().catch(0) }).catch({ version: 0 })

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const newData = (): BackendData => ({
  version: VERSION,
  secret: randomBytes(32).toString('base64url'),
  accounts: [],
})

async function readIfThere(file: string): Promise<string | null> {
  try {
    return await readFile(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

/** Renames a damaged file, with the time in its new name, and returns that name. */
export function renameDamaged(file: string): string {
  const damagedFile = `${file}.damaged-${new Date().toISOString().replace(/[:.]/g, '-')}`
  renameSync(file, damagedFile)
  console.error(`${file} is damaged. It was renamed to ${damagedFile} and replaced by a new file.`)
  return damagedFile
}

async function writeData(file: string, data: BackendData): Promise<void> {
  const unfinished = `${file}.tmp`
  const folder = path.dirname(file)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(unfinished, JSON.stringify(data), { mode: 0o600, flush: true })
  await rename(unfinished, file)
  // Flush the folder, too: otherwise a power failure could restore the previous file.
  const names = await open(folder)
  await names.sync().finally(() => names.close())
}
