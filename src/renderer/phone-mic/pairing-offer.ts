import type { DesktopApi } from '#shared/desktop-api'
import type { PhoneMicPairingLink } from '#shared/phone-mic/records'
import type { ReducerStore } from '../base/useReducerStore'

export type PairingState =
  | { status: 'loading' | 'failed'; requestId: number }
  | { status: 'ready'; requestId: number; pairing: PhoneMicPairingLink }

export type PairingAction =
  | { type: 'load'; requestId: number }
  | { type: 'ready'; requestId: number; pairing: PhoneMicPairingLink }
  | { type: 'failed'; requestId: number }

export const NO_PAIRING: PairingState = { status: 'loading', requestId: 0 }

/** Ignores responses to any request for a pairing code but the latest one. */
export function pairingReducer(state: PairingState, action: PairingAction): PairingState {
  const { type, requestId } = action
  if (type === 'load') return { status: 'loading', requestId }
  if (requestId !== state.requestId) return state
  return type === 'ready'
    ? { status: 'ready', requestId, pairing: action.pairing }
    : { status: 'failed', requestId }
}

/** A pairing code is replaced this long before it expires, to leave the user time to confirm after a scan. */
const PAIRING_REFRESH_LEAD_MS = 10_000
const PAIRING_RETRY_MS = 15_000

type PairingApi = Pick<DesktopApi, 'phoneMicStartPairing' | 'phoneMicCancelPairing'>

/** Keeps a valid pairing code ready to be scanned. Returns a function that ends this. */
export function offerPairing(api: PairingApi, store: ReducerStore<PairingState, PairingAction>): () => void {
  let isOver = false
  let renewal: ReturnType<typeof setTimeout> | undefined

  async function load() {
    const requestId = store.read().requestId + 1
    store.send({ type: 'load', requestId })
    const answer = await api.phoneMicStartPairing().catch(() => null)
    if (isOver) return
    if (!answer?.ok) {
      store.send({ type: 'failed', requestId })
      loadAt(Date.now() + PAIRING_RETRY_MS)
      return
    }
    const { pairing } = answer
    store.send({ type: 'ready', requestId, pairing })
    loadAt(Math.max(Date.now() + PAIRING_RETRY_MS, pairing.expiresAt * 1000 - PAIRING_REFRESH_LEAD_MS))
  }

  /**
   * Calls `load` at the given time. Timers stop while the computer sleeps, but codes still expire, so the
   * clock is checked every 15 seconds.
   */
  function loadAt(time: number) {
    const pause = time - Date.now()
    if (pause <= PAIRING_RETRY_MS) renewal = setTimeout(load, pause)
    else renewal = setTimeout(loadAt, PAIRING_RETRY_MS, time)
  }

  void load()
  return () => {
    isOver = true
    clearTimeout(renewal)
    api.phoneMicCancelPairing().catch(() => {})
  }
}
