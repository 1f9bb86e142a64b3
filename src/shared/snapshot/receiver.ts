import { SnapshotEnvelopeDecoder, type SnapshotMessage } from './decoder'
import type { Snapshot, SnapshotListName } from './envelope'

export interface SnapshotSource<S extends Snapshot> {
  /** A snapshot for a page that holds this revision; without one it stands alone. */
  readBaseline(held?: number): Promise<SnapshotMessage<S>>
  /** Asks for another message, which builds on the last one. */
  readOn(held: number): Promise<SnapshotMessage<S>>
}

/**
 * Takes in all messages and answers of a page that carry a snapshot, so that nobody gets one that is older than
 * another that was handed out before. What is missing it asks for: a message, or the rest of a long list.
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

  /** Whether all items of the list are here. */
  hasWhole(list: SnapshotListName): boolean {
    return !this.decoder.incomplete.includes(list)
  }

  accept(message: SnapshotMessage<S>): S | undefined {
    const snapshot = this.decoder.decode(message)
    if (this.decoder.incomplete.length > 0) this.completion ??= this.complete()
    return snapshot
  }

  /** Hand on `current` afterwards, not the result: a newer message may have come in the meantime. */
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

  /** The listener hears of every message, and of what was asked for to complete one. */
  follow(
    subscribe: (listener: (message: SnapshotMessage<S>) => void) => () => void,
    listener: (snapshot: S) => void,
    failed: (error: unknown) => void = () => {},
  ): () => void {
    // A function of its own, so that one listener can follow twice.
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
    // An answer that was on its way may have brought the page further: then that is what to build on.
    if (!isUsable && this.decoder.revision === held) throw new Error('Snapshot baseline unavailable')
  }

  private async complete(): Promise<void> {
    try {
      while (this.decoder.incomplete.length > 0) {
        await this.receive(await this.source.readOn(this.decoder.revision))
        for (const tell of this.listeners) tell()
      }
    } catch {
      // The next message says again that there is more.
    } finally {
      this.completion = undefined
    }
  }
}

/** The same methods, with whole snapshots in what they answer. */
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
