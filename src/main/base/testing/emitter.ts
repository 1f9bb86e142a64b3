import { EventEmitter } from 'node:events'
import type { CancellableEvent, Unsubscribe } from '#desktop/contract'

/**
 * Base class of fakes whose events a test can emit. An event has the name of the contract's `on...` method,
 * as in `window.page.emit('gone', { reason: 'crashed', exitCode: 1 })`.
 */
export class Emitter extends EventEmitter {
  /** Creates the contract's `on...` method for the event of this name. */
  protected heard<Arguments extends unknown[]>(
    name: string,
  ): (listener: (...args: Arguments) => void) => Unsubscribe {
    return listener => {
      this.on(name, listener as (...args: unknown[]) => void)
      return () => this.off(name, listener as (...args: unknown[]) => void)
    }
  }

  /** Emits an event that listeners may cancel. Returns true when one of them did. */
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
