import { randomBytes } from 'node:crypto'
import { renameSync } from 'node:fs'
import { mkdir, open, readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { NewerDataError } from './newer-data'
import { type BackendData, backendDataSchema, VERSION } from './records'

/** Everything the back end keeps, in memory and, when it has a file, in one file that only its owner can read. */
export class Store {
  private writing = Promise.resolve()
  private next: Promise<void> | null = null
  private readonly changes = new Mutex()

  private constructor(
    readonly data: BackendData,
    private readonly file?: string,
    /** Where the file lies that could not be read, and in whose place there is a new one now. */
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
    return new Store(newData(), file, setAside(file))
  }

  /**
   * Nothing counts as changed before it is stored: what can't be is taken back, so that the caller can try again.
   * Earlier changes may be taken back before `change` runs, so it looks for its records itself; accounts stay the same
   * objects.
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

  /** Settles when the data as it is now stands in the file. Calls that come while a write runs share the next. */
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

/** Of whatever is no record of ours it is 0. */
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

/** Gives the name that it keeps, which says when that was. */
export function setAside(file: string): string {
  const damagedFile = `${file}.damaged-${new Date().toISOString().replace(/[:.]/g, '-')}`
  renameSync(file, damagedFile)
  console.error(`${file} is damaged. It lies in ${damagedFile} now, and a new one takes its place.`)
  return damagedFile
}

async function writeData(file: string, data: BackendData): Promise<void> {
  const unfinished = `${file}.tmp`
  const folder = path.dirname(file)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(unfinished, JSON.stringify(data), { mode: 0o600, flush: true })
  await rename(unfinished, file)
  // Else a power failure could bring back the file from before.
  const names = await open(folder)
  await names.sync().finally(() => names.close())
}
