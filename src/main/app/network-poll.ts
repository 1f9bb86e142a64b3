import type { Network, Unsubscribe } from '#desktop/contract'

const ONLINE_INTERVAL_MS = 20_000
const OFFLINE_INTERVAL_MS = 2_000

/**
 * Calls `onReturn` when the network is available again. It has to poll, since no system reports this
 * reliably, and does so more often while offline.
 */
export function watchNetwork(network: Network, onReturn: () => void): Unsubscribe {
  let wasOnline = network.isOnline()
  let timer: NodeJS.Timeout
  const schedule = () => {
    timer = setTimeout(check, wasOnline ? ONLINE_INTERVAL_MS : OFFLINE_INTERVAL_MS).unref()
  }
  const check = () => {
    const hasReturned = !wasOnline && network.isOnline()
    wasOnline = network.isOnline()
    schedule()
    if (hasReturned) onReturn()
  }
  schedule()
  return () => clearTimeout(timer)
}
