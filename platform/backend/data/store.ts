import { randomBytes } from 'node:crypto'
import { mkdir, open, readFile, rename } from 'node:fs/promises'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import { type BackendData, backendDataSchema } from './records'

/** Everything the back end keeps, in memory and, when it has a file, in one file that only its owner can read. */
export class Store {
  private writing = Promise.resolve()
  private next: Promise<void> | null = null
  private readonly changes = new Mutex()

  private constructor(
    readonly data: BackendData,
    private readonly file?: string,
  ) {}

  static async open(file?: string): Promise<Store> {
    return new Store((file && (await readData(file))) || newData(), file)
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

const newData = (): BackendData => ({
  version: 1,
  secret: randomBytes(32).toString('base64url'),
  accounts: [],
})

async function readData(file: string): Promise<BackendData | null> {
  let text: string
  try {
    text = await readFile(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  try {
    return backendDataSchema.parse(JSON.parse(text))
  } catch {
    throw new Error(`${file} is damaged. Mend or remove it; it holds the accounts of the local back end.`)
  }
}

async function writeData(file: string, data: BackendData): Promise<void> {
  const unfinished = `${file}.tmp`
  await mkdir(path.dirname(file), { recursive: true, mode: 0o700 })
  const handle = await open(unfinished, 'w', 0o600)
  try {
    await handle.writeFile(JSON.stringify(data))
    await handle.sync()
  } finally {
    await handle.close()
  }
  await rename(unfinished, file)
}
