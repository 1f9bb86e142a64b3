import type { Network, Unsubscribe } from '#desktop/contract'

const ONLINE_INTERVAL_MS = 20_000
const OFFLINE_INTERVAL_MS = 2_000

/** Tells when the network has come back. No system reports it dependably, so this looks; more often while offline. */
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
