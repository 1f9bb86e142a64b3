import type { PageTransport } from '#shared/ipc/bridge-host'

const listeners = new Map<string, (payload: unknown) => void>()

/**
 * Gives a page a connection to the test in place of the application's bridge. `invoke` answers the requests
 * of the page.
 */
export function publishBridge(invoke: PageTransport['invoke']): void {
  const bridge: PageTransport = {
    invoke,
    on(channel, listener) {
      listeners.set(channel, listener)
      return () => void listeners.delete(channel)
    },
    send() {},
    sendSync() {},
  }
  Object.assign(globalThis, { __desktopBridge: bridge })
}

/** Sends the page an event. */
export const tell = (channel: string, payload: unknown) => listeners.get(channel)?.(payload)
