import { Mutex } from 'async-mutex'
import { z } from 'zod'
import { JsonFileStore } from '../../base/json-file-store'

/** A list that is stored in a JSON file of its own. Changes run one after another. */
export class JsonList<Item> {
  readonly #file: JsonFileStore<Item[]>
  readonly #lock = new Mutex()

  constructor(filePath: string, itemSchema: z.ZodType<Item>) {
    this.#file = new JsonFileStore<Item[]>(filePath, z.array(itemSchema), [], { itemSchema })
  }

  read(): Promise<Item[]> {
    return this.#file.read()
  }

  /** Stores the list that `change` returns, and resolves to it. The same array is not written again. */
  change(change: (items: Item[]) => Item[]): Promise<Item[]> {
    return this.#lock.runExclusive(async () => {
      const items = await this.#file.read()
      const changed = change(items)
      return changed === items ? items : this.#file.write(changed)
    })
  }

  /** Resolves when all requested changes are on the disk, including those that are requested meanwhile. */
  async flush(): Promise<void> {
    do await this.#lock.runExclusive(() => this.#file.flush())
    while (this.#lock.isLocked())
  }
}

/** Applies the changes to all items that `isWanted` selects. Returns the same array if there are none. */
export function patchItems<Item extends object>(
  items: Item[],
  isWanted: (item: Item) => boolean,
  changes: Partial<Item>,
): Item[] {
  return items.some(isWanted) ? items.map(item => (isWanted(item) ? { ...item, ...changes } : item)) : items
}
