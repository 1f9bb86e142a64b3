/** A map that forgets its oldest key when one more would exceed its size. */
export class BoundedMap<K, V> extends Map<K, V> {
  constructor(private readonly maxSize: number) {
    super()
    if (!Number.isInteger(maxSize) || maxSize < 1) {
      throw new Error(`BoundedMap maxSize must be a positive integer, got ${maxSize}`)
    }
  }

  override set(key: K, value: V): this {
    if (!this.has(key) && this.size >= this.maxSize) {
      const oldest = this.keys().next()
      if (!oldest.done) this.delete(oldest.value)
    }
    return super.set(key, value)
  }
}
