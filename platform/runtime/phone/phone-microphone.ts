import { EventEmitter, once } from 'node:events'
import { networkInterfaces } from 'node:os'
import { Mutex } from 'async-mutex'
import type { WebSocket } from 'ws'
import type { Emit } from '#shared/runtime/events'
import type { ParsedRequest } from '#shared/runtime/requests'
import type { Device, LossReason } from '../../phone/protocol'
import type { Microphone } from '../capture/microphone'
import { log, messageOf } from '../diagnostics'
import { RuntimeFailure } from '../failure'
import { admitDevice, Refusal } from './admission'
import { type Certificate, loadCertificate } from './certificate'
import { ConnectedDevice } from './connected-device'
import { hangUp } from './frames'
import { PairingCode } from './pairing-code'
import { phoneFailure } from './phone-capture'
import { listenForPhones, type PhoneListener } from './phone-listener'

/** The pairing fails when the main process, which has a file to write, takes longer to save the device. */
const SAVE_MS = 10_000

type Configuration = ParsedRequest<'POST /phone-mic/config'>

/**
 * Phones and watches in the local network that serve as microphones. The port for them is open only while
 * this is switched on.
 */
export class PhoneMicrophone {
  readonly #emit: Emit
  readonly #saveMs: number
  readonly #connected = new Map<string, ConnectedDevice>()
  readonly #pairing = new PairingCode()
  readonly #queue = new Mutex()
  readonly #changes = new EventEmitter().setMaxListeners(0)
  #configuration: Configuration | null = null
  #listening: { listener: PhoneListener; certificate: Certificate } | null = null

  constructor(emit: Emit, saveMs = SAVE_MS) {
    this.#emit = emit
    this.#saveMs = saveMs
  }

  configure(configuration: Configuration) {
    return this.#queue.runExclusive(async () => {
      this.#configuration = configuration
      this.#changes.emit('configured')
      if (!configuration.enabled) {
        this.#stopListening('disabled')
        return this.#state()
      }
      for (const device of this.#connected.values()) {
        if (!this.#find(device.identity.deviceId)) device.close('revoked')
      }
      try {
        this.#listening ??= await this.#listen(configuration)
        return this.#state()
      } catch (error) {
        return { ...this.#state(), error: messageOf(error) }
      }
    })
  }

  status() {
    return { ...this.#state(), devices: [...this.#connected.values()].map(device => device.status) }
  }

  startPairing(ttlSeconds: number) {
    if (this.#listening) return this.#pairing.renew(ttlSeconds)
    throw new RuntimeFailure('phone_unavailable', 'The phone listener is not listening', { status: 409 })
  }

  cancelPairing(): void {
    this.#pairing.cancel()
  }

  /** Tells a device the state of its recording, which it displays. Does nothing when the device is gone. */
  showSession({ captureId, phase, code }: ParsedRequest<'POST /phone-mic/session-state'>): void {
    this.#holderOf(captureId)?.showSession(captureId, phase, code)
  }

  /** Asks the device to record, and returns the id of the recording. */
  record(deviceId: string): string {
    const device = this.#connected.get(deviceId)
    if (device) return device.record()
    throw phoneFailure('phone_unavailable')
  }

  /**
   * Delivers the sound of a recording to a dictation. Resolves once the device records; sound that came
   * earlier isn't lost.
   */
  async openMicrophone(
    captureId: string,
    sessionId: string,
    hear: (pcm: Buffer) => void,
  ): Promise<Microphone> {
    const device = this.#holderOf(captureId)
    if (device) return device.open(captureId, sessionId, hear)
    throw phoneFailure('phone_unavailable')
  }

  close(): void {
    this.#stopListening('disconnected')
  }

  #holderOf(captureId: string): ConnectedDevice | undefined {
    return [...this.#connected.values()].find(device => device.holds(captureId))
  }

  #find(deviceId: string) {
    return this.#configuration?.devices.find(device => device.deviceId === deviceId)
  }

  #state() {
    if (!this.#listening) return { listening: false, port: null, fingerprint: null, addresses: [] }
    const { listener, certificate } = this.#listening
    const addresses = Object.values(networkInterfaces())
      .flatMap(all => all ?? [])
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address }) => address)
    return { listening: true, port: listener.port, fingerprint: certificate.fingerprint, addresses }
  }

  async #listen({ stateDir, preferredPort }: Configuration) {
    const certificate = await loadCertificate(stateDir)
    const listener = await listenForPhones(certificate, preferredPort, {
      connected: socket => void this.#receive(socket, certificate),
      failed: error => {
        this.#stopListening('disconnected')
        this.#emit({ event: 'phone-mic-listener', listening: false, port: null, error: error.message })
      },
    })
    return { listener, certificate }
  }

  #stopListening(reason: LossReason): void {
    this.#pairing.cancel()
    for (const device of this.#connected.values()) device.close(reason)
    this.#listening?.listener.close()
    this.#listening = null
  }

  async #receive(socket: WebSocket, { fingerprint }: Certificate): Promise<void> {
    // Errors of the phone's socket are ignored, because it closes after them.
    socket.on('error', () => {})
    try {
      const identity = await admitDevice(socket, {
        ...this.#configuration!,
        fingerprint,
        pairing: this.#pairing,
        save: (device, key) => this.#save(device, key),
      })
      const { deviceId } = identity
      // Checks that the device hasn't disconnected or been removed while it was being admitted.
      if (socket.readyState !== socket.OPEN) throw new Refusal('disconnected')
      if (!this.#listening || !this.#find(deviceId)) throw new Refusal('unknown_device')
      this.#connected.get(deviceId)?.close('replaced')
      const device = new ConnectedDevice(identity, socket, this.#emit)
      this.#connected.set(deviceId, device)
      socket.on('close', () => {
        if (this.#connected.get(deviceId) === device) this.#connected.delete(deviceId)
      })
    } catch (error) {
      const reason = error instanceof Refusal ? error.reason : 'protocol_error'
      log(`a phone was refused: ${reason}`)
      hangUp(socket, reason)
    }
  }

  /**
   * Has the main process save a paired device. It confirms with a configuration that contains the device.
   * Without one this rejects after a timeout.
   */
  async #save({ deviceId, kind, parentDeviceId, name, model }: Device, key: string): Promise<void> {
    const signal = AbortSignal.timeout(this.#saveMs)
    this.#emit({ event: 'phone-mic-paired', deviceId, kind, parentDeviceId, name, model, key })
    while (this.#find(deviceId)?.key !== key) await once(this.#changes, 'configured', { signal })
  }
}
