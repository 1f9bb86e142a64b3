import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useReducerStore } from '../base/useReducerStore'
import { NO_PAIRING, offerPairing, type PairingState, pairingReducer } from './pairing-offer'

/** The code to scan while pairing is active. A phone that was paired has used it up: the next one gets its own. */
export function usePhonePairing(isActive: boolean, phoneCount: number): PairingState {
  const api = useDesktopApi()
  const [state, store] = useReducerStore(() => NO_PAIRING, pairingReducer)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new phone begins a new offer
  useEffect(() => (isActive ? offerPairing(api, store) : undefined), [isActive, phoneCount, api, store])
  return state
}
