import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { JsonFileStore } from '../../base/json-file-store'

/** A list in a JSON file of its own, changed by one step at a time. */
export class JsonList<Item> {
  readonly #file: JsonFileStore<Item[]>
  readonly #lock = new Mutex()

  constructor(filePath: string, itemSchema: z.ZodType<Item>) {
    this.#file = new JsonFileStore<Item[]>(filePath, z.array(itemSchema), [], { itemSchema })
  }

  read(): Promise<Item[]> {
    return this.#file.read()
  }

  /** Writes and gives what `change` makes of the list. A change that gives the list itself writes nothing. */
  change(change: (items: Item[]) => Item[]): Promise<Item[]> {
    return this.#lock.runExclusive(async () => {
      const items = await this.#file.read()
      const changed = change(items)
      return changed === items ? items : this.#file.write(changed)
    })
  }

  /** Finishes when everything asked for is on the disk, also what is asked for meanwhile. */
  async flush(): Promise<void> {
    do await this.#lock.runExclusive(() => this.#file.flush())
    while (this.#lock.isLocked())
  }
}

/** The list with the changed items; the list itself when `isWanted` finds none. */
export function patchItems<Item extends object>(
  items: Item[],
  isWanted: (item: Item) => boolean,
  changes: Partial<Item>,
): Item[] {
  return items.some(isWanted) ? items.map(item => (isWanted(item) ? { ...item, ...changes } : item)) : items
}
