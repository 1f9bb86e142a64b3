// What the desktop shell gives a bridge script: its only road to the process behind the page. The script runs
// before the page, in a world of its own, and finds this under `__desktopBridge`.

export interface PageTransport {
  /** Rejects with the handler's error, and when nothing answers the channel. */
  invoke(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Holds the page until the process has answered. */
  sendSync(channel: string, args: unknown[]): unknown
  /** Gives back the function that ends the subscription. */
  on(channel: string, listener: (payload: unknown) => void): () => void
}

export interface BridgeHost extends PageTransport {
  environment: { mode: string; NUV_PROD_PRELOAD?: string }
  /** Makes a record of functions a global of the page; records in it are published too. */
  publish(name: string, api: object): void
}

declare global {
  var __desktopBridge: BridgeHost
}
