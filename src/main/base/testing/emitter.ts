import { EventEmitter } from 'node:events'
import type { CancellableEvent, Unsubscribe } from '#desktop/contract'

/**
 * Base class for fakes of the desktop shell. A test emits an event by its name: `window.page.emit('gone')`
 * calls the listeners that were added with `onGone`.
 */
export class Emitter extends EventEmitter {
  /** Creates the `on...` method that adds listeners for the event of this name. */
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
