import type { CancellableEvent, Unsubscribe } from './contract'

/** The listeners of one event, called in the order of their registration. */
export class Listeners<Payload extends unknown[] = []> {
  readonly #registrations = new Set<{ listener: (...payload: Payload) => void }>()

  get size(): number {
    return this.#registrations.size
  }

  /** A listener that is added twice is called twice. */
  add(listener: (...payload: Payload) => void): Unsubscribe {
    const registration = { listener }
    this.#registrations.add(registration)
    return () => this.#registrations.delete(registration)
  }

  emit(...payload: Payload): void {
    for (const { listener } of [...this.#registrations]) listener(...payload)
  }
}

/** Emits an event and returns whether a listener has prevented its default outcome. */
export function isPrevented<Rest extends unknown[]>(
  listeners: Listeners<[CancellableEvent, ...Rest]>,
  ...rest: Rest
): boolean {
  let defaultPrevented = false
  const event: CancellableEvent = {
    preventDefault() {
      defaultPrevented = true
    },
    get defaultPrevented() {
      return defaultPrevented
    },
  }
  listeners.emit(event, ...rest)
  return defaultPrevented
}
