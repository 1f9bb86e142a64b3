// What the desktop shell offers a bridge script under `__desktopBridge`: its only way to reach the main
// process. A bridge script runs before the page's own scripts, in an isolated JavaScript world.

export interface PageTransport {
  /** Sends a request. Rejects with the error of the channel's handler, or when the channel has no handler. */
  invoke(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Sends a message, and blocks the page until the main process has answered. */
  sendSync(channel: string, args: unknown[]): unknown
  /** Subscribes to the events of a channel. Returns the function that ends the subscription. */
  on(channel: string, listener: (payload: unknown) => void): () => void
}

export interface BridgeHost extends PageTransport {
  environment: { mode: string; NUV_PROD_PRELOAD?: string }
  /** Gives the page a global variable `name` with the functions of `api`, also those in nested records. */
  publish(name: string, api: object): void
}

declare global {
  var __desktopBridge: BridgeHost
}
