import { Mutex } from 'async-mutex'
import type { PhoneMicPairingResult } from '#shared/phone-mic/requests'
import { devLog } from '../base/dev-log'
import type { PhoneMicController, PhoneMicControllerDeps } from './controller'
import { buildPhoneMicPairingLink, localLanAddresses, privateLanIPv4 } from './pairing-link'

const PHONE_PAIRING_TTL_SECONDS = 300

type PairingDeps = Pick<PhoneMicControllerDeps, 'runtime' | 'settings' | 'store' | 'desktopName'>

/** Creates and cancels the pairing code, which the user scans with the phone. */
export class Pairing {
  readonly #controller: PhoneMicController
  readonly #deps: PairingDeps
  /** Starts and cancels pairings in the order of the requests, so that a cancel can't overtake its start. */
  readonly #queue = new Mutex()

  constructor(controller: PhoneMicController, deps: PairingDeps) {
    this.#controller = controller
    this.#deps = deps
  }

  startPairing(): Promise<PhoneMicPairingResult> {
    return this.#queue.runExclusive(() => this.#start())
  }

  cancelPairing(): Promise<void> {
    return this.#queue.runExclusive(() => this.#deps.runtime.cancelPhoneMicPairing().catch(() => {}))
  }

  async #start(): Promise<PhoneMicPairingResult> {
    const { settings, runtime, store, desktopName } = this.#deps
    if (!(await settings.read()).phoneMic.enabled) return { ok: false, reason: 'disabled' }
    if (!this.#controller.listener.listening) await this.#controller.syncConfig()
    const { listening, port, fingerprint, addresses, runtimeError } = this.#controller.listener
    if (!listening || !port || !fingerprint) {
      return { ok: false, reason: runtimeError ? 'runtime_unavailable' : 'not_listening' }
    }
    try {
      const { code, expiresAt } = await runtime.createPhoneMicPairing(PHONE_PAIRING_TTL_SECONDS)
      const url = buildPhoneMicPairingLink({
        desktopId: (await store.read()).desktopId,
        desktopName: await desktopName(),
        addresses: privateLanIPv4(addresses).length > 0 ? addresses : localLanAddresses(),
        port,
        fingerprint,
        code,
        expiresAt,
      })
      return { ok: true, pairing: { url, code, expiresAt } }
    } catch (error) {
      devLog('[nuv][phone-mic] pairing failed:', error)
      const hasStopped = /\b409\b|not listening/i.test((error as Error).message)
      return { ok: false, reason: hasStopped ? 'not_listening' : 'runtime_unavailable' }
    }
  }
}
