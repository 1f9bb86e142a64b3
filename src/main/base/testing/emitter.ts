import { EventEmitter } from 'node:events'
import type { CancellableEvent, Unsubscribe } from '#desktop/contract'

/**
 * Something a test can speak for: it emits by the names of the contract's `on...` methods, as in
 * `window.page.emit('gone', { reason: 'crashed', exitCode: 1 })`.
 */
export class Emitter extends EventEmitter {
  /** The contract's way to listen to an event of this name. */
  protected heard<Arguments extends unknown[]>(
    name: string,
  ): (listener: (...args: Arguments) => void) => Unsubscribe {
    return listener => {
      this.on(name, listener as (...args: unknown[]) => void)
      return () => this.off(name, listener as (...args: unknown[]) => void)
    }
  }

  /** Emits an event that listeners may stop, and answers whether one did. */
  isPrevented(name: string, ...args: unknown[]): boolean {
    const event = new FakeEvent()
    this.emit(name, event, ...args)
    return event.defaultPrevented
  }
}

class FakeEvent implements CancellableEvent {
  defaultPrevented = false
  preventDefault(): void {
    this.defaultPrevented = true
  }
}
