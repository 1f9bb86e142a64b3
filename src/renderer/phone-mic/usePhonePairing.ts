import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useReducerStore } from '../base/useReducerStore'
import { NO_PAIRING, offerPairing, type PairingState, pairingReducer } from './pairing-offer'

/**
 * The pairing code that a phone can scan while `isActive` is true. Each pairing uses up the code, even that
 * of a phone that was paired before, so each change of `pairings` requests a new one.
 */
export function usePhonePairing(isActive: boolean, pairings: string): PairingState {
  const api = useDesktopApi()
  const [state, store] = useReducerStore(() => NO_PAIRING, pairingReducer)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new pairing requests a new code
  useEffect(() => (isActive ? offerPairing(api, store) : undefined), [isActive, pairings, api, store])
  return state
}
