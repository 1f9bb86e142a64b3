import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useReducerStore } from '../base/useReducerStore'
import { NO_PAIRING, offerPairing, type PairingState, pairingReducer } from './pairing-offer'

/**
 * The code to scan while pairing is active. Whoever is paired has used it up, also a phone that was paired before: each
 * change of `pairings` brings a new one.
 */
export function usePhonePairing(isActive: boolean, pairings: string): PairingState {
  const api = useDesktopApi()
  const [state, store] = useReducerStore(() => NO_PAIRING, pairingReducer)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new pairing begins a new offer
  useEffect(() => (isActive ? offerPairing(api, store) : undefined), [isActive, pairings, api, store])
  return state
}
