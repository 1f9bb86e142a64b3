import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import type { Emit } from '#shared/runtime/events'
import type { Device, LossReason, UpFrame } from '../../phone/protocol'
import type { Microphone } from '../capture/microphone'
import { hangUp, readFrame, sendFrame } from './frames'
import { PhoneCapture, phoneFailure } from './phone-capture'

const PING_MS = 15_000
/** Time to wait for sound that is still on its way after the desktop has closed the microphone. */
const LAST_SOUND_MS = 1_000

const FINAL_PHASES = ['done', 'cancelled', 'error']

export type DeviceIdentity = Pick<Device, 'deviceId' | 'kind' | 'parentDeviceId'>

/** A phone or watch that was admitted, until its connection ends. */
export class ConnectedDevice {
  readonly identity: DeviceIdentity
  readonly #socket: WebSocket
  readonly #emit: Emit
  readonly #pings: NodeJS.Timeout
  #answersPings = true
  #isConnected = true
  #isAvailable: boolean
  /**
   * The recordings of this device, by id. Each is kept until the device was told its final phase. At most one
   * of them is still recording.
   */
  readonly #captures = new Map<string, PhoneCapture>()

  constructor({ deviceId, kind, parentDeviceId }: DeviceIdentity, socket: WebSocket, emit: Emit) {
    this.identity = { deviceId, kind, parentDeviceId }
    this.#socket = socket
    this.#emit = emit
    this.#isAvailable = kind === 'phone'
    this.#pings = setInterval(() => this.#ping(), PING_MS)
    socket.on('pong', () => {
      this.#answersPings = true
    })
    socket.on('message', (message, isBinary) => {
      if (!this.#isConnected) return
      if (isBinary) this.#recording?.take(message as Buffer)
      else this.#hear(readFrame(message))
    })
    socket.on('close', () => this.#lose('disconnected'))
    this.#tellStatus()
  }

  get status() {
    return {
      ...this.identity,
      connected: this.#isConnected,
      available: this.#isConnected && this.#isAvailable,
      capturing: this.#recording !== undefined,
    }
  }

  /** Closes the connection and tells the device why. */
  close(reason: LossReason): void {
    this.#lose(reason)
    hangUp(this.#socket, reason)
  }

  /** Asks the device to record, and returns the id of the recording. */
  record(): string {
    if (this.#recording || !this.#isAvailable) throw phoneFailure('phone_busy')
    const capture = this.#newCapture(randomUUID())
    sendFrame(this.#socket, { type: 'record', captureId: capture.id })
    return capture.id
  }

  holds(captureId: string): boolean {
    return this.#captures.has(captureId)
  }

  /**
   * Delivers the sound of a recording to a dictation. Resolves once the device records; sound that came
   * earlier isn't lost.
   */
  async open(captureId: string, sessionId: string, hear: (pcm: Buffer) => void): Promise<Microphone> {
    const capture = this.#captures.get(captureId)
    if (!capture) throw phoneFailure('phone_unavailable')
    capture.sessionId = sessionId
    await capture.begun
    capture.deliverTo(hear)
    return { release: () => this.#release(capture) }
  }

  /** Tells the device what becomes of its recording. */
  showSession(captureId: string, phase: string, code?: string): void {
    sendFrame(this.#socket, { type: 'session', captureId, phase, code })
    if (!FINAL_PHASES.includes(phase)) return
    this.#captures.get(captureId)?.end('phone_cancelled')
    this.#captures.delete(captureId)
  }

  get #recording(): PhoneCapture | undefined {
    return [...this.#captures.values()].find(capture => !capture.isOver)
  }

  #newCapture(id: string): PhoneCapture {
    const capture = new PhoneCapture(id, () => {
      if (capture.hasBegun) return this.close('timeout')
      capture.end('phone_unavailable')
      this.showSession(id, 'error', 'phone_unavailable')
    })
    this.#captures.set(id, capture)
    return capture
  }

  /** Ends a recording after the sound that is still on its way, since that belongs to the dictation. */
  async #release(capture: PhoneCapture): Promise<void> {
    if (capture.isOver) return
    capture.isReleased = true
    sendFrame(this.#socket, { type: 'release', captureId: capture.id })
    await Promise.race([capture.ended, delay(LAST_SOUND_MS, undefined, { ref: false })])
    capture.end('phone_stopped')
  }

  #hear(frame: UpFrame | null): void {
    if (frame?.type === 'status') {
      this.#isAvailable = frame.available
      this.#tellStatus()
    } else if (frame?.type === 'start') this.#startedByUser(frame.captureId)
    else if (frame && 'captureId' in frame) this.#endedByDevice(frame)
    else hangUp(this.#socket, 'protocol_error')
  }

  #startedByUser(captureId: string): void {
    if (this.#recording || this.#captures.has(captureId)) {
      sendFrame(this.#socket, { type: 'session', captureId, phase: 'error', code: 'session_busy' })
      return
    }
    this.#newCapture(captureId).begin()
    this.#emit({ event: 'phone-mic-capture-start', deviceId: this.identity.deviceId, captureId })
  }

  #endedByDevice(frame: Exclude<Extract<UpFrame, { captureId: string }>, { type: 'start' }>): void {
    const capture = this.#captures.get(frame.captureId)
    if (!capture) return
    if (!capture.hasBegun) {
      const isCalledOff = frame.type === 'cancel' && !frame.reason
      capture.end(frame.type === 'refuse' ? frame.code : isCalledOff ? 'phone_cancelled' : 'phone_stopped')
      this.showSession(capture.id, 'cancelled')
    } else if (frame.type === 'cancel') {
      const isDone = capture.isOver || capture.isReleased
      capture.end('phone_cancelled')
      // Ignores the cancellation if the user has only put the device away after the recording was complete.
      if (isDone && frame.reason) return
      this.#emit({ event: 'phone-mic-capture-cancel', ...this.#reference(capture), reason: frame.reason })
    } else if (!capture.isOver) {
      capture.end('phone_stopped')
      if (!capture.isReleased) this.#emit({ event: 'phone-mic-capture-stop', ...this.#reference(capture) })
    }
  }

  #lose(reason: LossReason): void {
    if (!this.#isConnected) return
    this.#isConnected = false
    clearInterval(this.#pings)
    const capture = this.#recording
    if (capture) {
      capture.end('phone_unavailable')
      const isMissed = capture.hasBegun && !capture.isReleased
      if (isMissed) this.#emit({ event: 'phone-mic-capture-lost', ...this.#reference(capture), reason })
    }
    this.#tellStatus()
  }

  #reference({ id: captureId, sessionId }: PhoneCapture) {
    return { deviceId: this.identity.deviceId, captureId, ...(sessionId && { sessionId }) }
  }

  #tellStatus(): void {
    const { capturing: _, ...status } = this.status
    this.#emit({ event: 'phone-mic-device', ...status })
  }

  #ping(): void {
    if (this.#answersPings) this.#socket.ping()
    else this.close('timeout')
    this.#answersPings = false
  }
}
