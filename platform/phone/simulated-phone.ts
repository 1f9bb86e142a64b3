import { randomBytes, randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { connect, type TLSSocket } from 'node:tls'
import WebSocket from 'ws'
import { speakInTones, TONE_SAMPLE_RATE } from '../speech/tones'
import { isSameSecret, proofOf } from './proof'
import type { Device, DownFrame, UpFrame } from './protocol'

const SOUND_MS = 20
const SAMPLES = (TONE_SAMPLE_RATE * SOUND_MS) / 1000

/** The parts of the desktop's pairing link that the simulated phone uses. */
export interface PairingLink {
  port: number
  fingerprint: string
  code: string
}

/** What a phone stores after the pairing, to be able to connect again. */
export interface Pairing extends Omit<PairingLink, 'code'> {
  device: Device
  key: string
}

/**
 * A phone for tests, on the same machine as the desktop. It does what a real one does: it trusts one certificate
 * alone, and its microphone delivers sound all the time while it records.
 *
 *     const phone = await SimulatedPhone.pair(readPairingLink(url))
 *     phone.start()
 *     await phone.speak('we meet at three')
 *     phone.stop()
 *     await phone.sees('done')
 */
export class SimulatedPhone {
  readonly pairing: Pairing
  /** All frames that the desktop has sent since it admitted the phone. */
  readonly heard: DownFrame[] = []
  readonly #line: PhoneLine
  readonly #news = new EventEmitter().setMaxListeners(0)
  /** Called when the desktop asks the phone to record. A test can replace it, for example to refuse. */
  onRecord: (captureId: string) => void = captureId => this.#openMicrophone(captureId)
  #captureId = ''
  #microphone: NodeJS.Timeout | undefined
  #words: Int16Array = new Int16Array(0)
  #saidAll: (() => void) | undefined

  private constructor(line: PhoneLine, pairing: Pairing) {
    this.#line = line
    this.pairing = pairing
    line.socket.on('message', message => this.#hear(JSON.parse(String(message))))
    line.socket.on('close', () => this.#closeMicrophone())
  }

  static async pair(
    { port, fingerprint, code }: PairingLink,
    device: Partial<Device> = {},
  ): Promise<SimulatedPhone> {
    const described: Device = {
      deviceId: randomUUID(),
      kind: 'phone',
      parentDeviceId: null,
      name: 'Ada’s phone',
      model: 'Simulated',
      ...device,
    }
    const line = await PhoneLine.open(port, fingerprint)
    const { key } = await line.ask({ type: 'pair', code, device: described }, 'paired')
    return new SimulatedPhone(line, { port, fingerprint, device: described, key })
  }

  /** Connects a phone that was paired earlier. */
  static async connect(pairing: Pairing): Promise<SimulatedPhone> {
    const { port, fingerprint, device, key } = pairing
    const { deviceId } = device
    const line = await PhoneLine.open(port, fingerprint)
    const deviceNonce = randomBytes(32).toString('base64')
    const challenge = await line.ask({ type: 'hello', deviceId, nonce: deviceNonce }, 'challenge')
    const shared = { key, fingerprint, deviceNonce, desktopNonce: challenge.nonce, deviceId }
    if (!isSameSecret(challenge.proof, proofOf('desktop', shared))) {
      line.socket.terminate()
      throw new Error('This is not the desktop that the phone was paired with')
    }
    await line.ask({ type: 'proof', proof: proofOf('device', shared) }, 'welcome')
    return new SimulatedPhone(line, pairing)
  }

  /** Starts a recording, as when the user presses the button on the phone. Returns the recording's id. */
  start(): string {
    const captureId = randomUUID()
    this.send({ type: 'start', captureId })
    this.#openMicrophone(captureId)
    return captureId
  }

  /** Speaks a text into the phone's microphone. Resolves when all of its sound was sent. */
  async speak(text: string): Promise<void> {
    this.#words = speakInTones(text)
    await new Promise<void>(resolve => {
      this.#saidAll = resolve
    })
  }

  /** Ends the recording, as when the user of the phone wants the text. */
  stop(): void {
    this.#closeMicrophone()
    this.send({ type: 'stop', captureId: this.#captureId })
  }

  cancel(reason?: 'background' | 'hidden'): void {
    this.#closeMicrophone()
    this.send({ type: 'cancel', captureId: this.#captureId, reason })
  }

  send(frame: UpFrame): void {
    this.#line.send(frame)
  }

  /**
   * Resolves when the desktop has reported this phase of the phone's last recording, or has closed the
   * connection for this reason.
   */
  async sees(phase: string): Promise<DownFrame> {
    const isMeant = (frame: DownFrame) =>
      frame.type === 'session'
        ? frame.captureId === this.#captureId && frame.phase === phase
        : frame.type === 'closed' && frame.reason === phase
    const signal = AbortSignal.timeout(15_000)
    for (;;) {
      const frame = this.heard.find(isMeant)
      if (frame) return frame
      await once(this.#news, 'frame', { signal }).catch(() => {
        throw new Error(`The phone never saw "${phase}", only ${JSON.stringify(this.heard)}`)
      })
    }
  }

  /** Drops the connection without the closing handshake, as when the phone's application crashes. */
  vanish(): void {
    this.#line.socket.terminate()
  }

  #hear(frame: DownFrame): void {
    this.heard.push(frame)
    if (frame.type === 'record') this.onRecord(frame.captureId)
    else if (frame.type === 'release') this.stop()
    else if (frame.type === 'session' && ['done', 'cancelled', 'error'].includes(frame.phase)) {
      this.#closeMicrophone()
    }
    this.#news.emit('frame')
  }

  #openMicrophone(captureId: string): void {
    this.#captureId = captureId
    this.#microphone = setInterval(() => {
      const sound = new Int16Array(SAMPLES)
      sound.set(this.#words.subarray(0, SAMPLES))
      this.#words = this.#words.subarray(SAMPLES)
      this.#line.socket.send(new Uint8Array(sound.buffer))
      if (this.#words.length === 0) this.#saidAll?.()
    }, SOUND_MS)
  }

  #closeMicrophone(): void {
    clearInterval(this.#microphone)
  }
}

/** A connection to the desktop whose certificate has the expected fingerprint. */
export class PhoneLine {
  readonly socket: WebSocket

  private constructor(socket: WebSocket) {
    this.socket = socket
  }

  static async open(port: number, fingerprint: string): Promise<PhoneLine> {
    const socket = new WebSocket(`wss://127.0.0.1:${port}`, {
      perMessageDeflate: false,
      createConnection: () => {
        // The certificate is self-signed, so the phone checks its fingerprint instead of a signature.
        const line = connect({ port, host: '127.0.0.1', rejectUnauthorized: false })
        return line.once('secureConnect', () => {
          if (fingerprintOf(line) !== fingerprint) line.destroy(new Error('A foreign certificate'))
        })
      },
    })
    await once(socket, 'open')
    return new PhoneLine(socket)
  }

  send(frame: UpFrame): void {
    this.socket.send(JSON.stringify(frame))
  }

  async ask<Type extends DownFrame['type']>(
    frame: UpFrame,
    wanted: Type,
  ): Promise<Extract<DownFrame, { type: Type }>> {
    this.send(frame)
    const [message] = await once(this.socket, 'message')
    const answer: DownFrame = JSON.parse(String(message))
    if (answer.type === wanted) return answer as Extract<DownFrame, { type: Type }>
    throw new Error(answer.type === 'closed' ? answer.reason : `An unexpected answer: ${answer.type}`)
  }
}

function fingerprintOf(line: TLSSocket): string {
  return line.getPeerCertificate().fingerprint256.replaceAll(':', '').toLowerCase()
}

/** Parses the pairing link, which a real phone reads from the desktop's QR code. */
export function readPairingLink(url: string): PairingLink {
  const { searchParams: said } = new URL(url)
  return { port: Number(said.get('p')), fingerprint: said.get('fp') ?? '', code: said.get('c') ?? '' }
}
