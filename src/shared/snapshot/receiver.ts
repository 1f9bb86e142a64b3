import { SnapshotEnvelopeDecoder, type SnapshotMessage } from './decoder'
import type { Snapshot, SnapshotListName } from './envelope'

export interface SnapshotSource<S extends Snapshot> {
  /** Requests the newest snapshot. With `held`, the answer may contain only the changes to that revision. */
  readBaseline(held?: number): Promise<SnapshotMessage<S>>
  /** Requests the next message, which builds on the last one and brings more items of long lists. */
  requestNext(held: number): Promise<SnapshotMessage<S>>
}

/**
 * Decodes all messages and answers that bring a page one kind of snapshot, so that no part of the page gets
 * an older snapshot than another part has already. Requests what is missing: the changes of a lost message,
 * or the rest of a long list.
 */
export class SnapshotEnvelopeReceiver<S extends Snapshot> {
  private readonly decoder = new SnapshotEnvelopeDecoder<S>()
  private readonly listeners = new Set<() => void>()
  private recovery: Promise<void> | undefined
  private completion: Promise<void> | undefined

  constructor(private readonly source: SnapshotSource<S>) {}

  get current(): S | undefined {
    return this.decoder.current
  }

  /** Whether all items of the list have arrived. */
  hasWhole(list: SnapshotListName): boolean {
    return !this.decoder.incomplete.includes(list)
  }

  accept(message: SnapshotMessage<S>): S | undefined {
    const snapshot = this.decoder.decode(message)
    if (this.decoder.incomplete.length > 0) this.completion ??= this.complete()
    return snapshot
  }

  /**
   * Decodes a message; when it builds on a missed one, only after requesting the newest snapshot. Callers
   * should use `current` afterwards, not the result: a newer message may have arrived in the meantime.
   */
  async receive(message: SnapshotMessage<S>): Promise<S> {
    for (;;) {
      const snapshot = this.accept(message)
      if (snapshot) return snapshot
      this.recovery ??= this.recover().finally(() => {
        this.recovery = undefined
      })
      await this.recovery
    }
  }

  async newest(message: SnapshotMessage<S>): Promise<S> {
    await this.receive(message)
    return this.current!
  }

  async read(): Promise<S> {
    return this.newest(await this.readBaseline())
  }

  /** Calls the listener after each message, and after each answer that brings more items of a long list. */
  follow(
    subscribe: (listener: (message: SnapshotMessage<S>) => void) => () => void,
    listener: (snapshot: S) => void,
    failed: (error: unknown) => void = () => {},
  ): () => void {
    // Wraps the listener in a new function, so that the same listener can be subscribed twice.
    const tell = () => listener(this.current!)
    this.listeners.add(tell)
    const unsubscribe = subscribe(message => void this.receive(message).then(tell, failed))
    return () => {
      this.listeners.delete(tell)
      unsubscribe()
    }
  }

  private readBaseline(): Promise<SnapshotMessage<S>> {
    const { revision } = this.decoder
    return revision ? this.source.readBaseline(revision) : this.source.readBaseline()
  }

  private async recover(): Promise<void> {
    const held = this.decoder.revision
    const isUsable = this.accept(await this.readBaseline())
    // If another message has brought a newer snapshot meanwhile, `receive` tries again instead of failing.
    if (!isUsable && this.decoder.revision === held) throw new Error('Snapshot baseline unavailable')
  }

  private async complete(): Promise<void> {
    try {
      while (this.decoder.incomplete.length > 0) {
        await this.receive(await this.source.requestNext(this.decoder.revision))
        for (const tell of this.listeners) tell()
      }
    } catch {
      // After a failed request, the next message makes the page request the missing list items again.
    } finally {
      this.completion = undefined
    }
  }
}

/** Wraps all methods of `api` so that snapshots in their answers are decoded. */
export function withWholeSnapshots<S extends Snapshot>(
  api: object,
  receiver: SnapshotEnvelopeReceiver<S>,
): object {
  const decode = async (answer: unknown) => {
    if (isSnapshotMessage<S>(answer)) return receiver.newest(answer)
    if (!(answer instanceof Object && 'snapshot' in answer && isSnapshotMessage<S>(answer.snapshot)))
      return answer
    return { ...answer, snapshot: await receiver.newest(answer.snapshot) }
  }
  const decoding = Object.entries(api).map(([name, method]) => {
    if (typeof method !== 'function') return [name, method]
    return [
      name,
      (...args: unknown[]) => {
        const answer = method(...args)
        return answer instanceof Promise ? answer.then(decode) : answer
      },
    ]
  })
  return Object.fromEntries(decoding)
}

function isSnapshotMessage<S extends Snapshot>(value: unknown): value is SnapshotMessage<S> {
  return value instanceof Object && ('__nuvSnapshot' in value || '__nuvSnapshotRevision' in value)
}
