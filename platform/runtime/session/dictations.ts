import { randomUUID } from 'node:crypto'
import path from 'node:path'
import type { Emit } from '#shared/runtime/events'
import type { ParsedReply, ParsedRequest, ReplyInput } from '#shared/runtime/requests'
import type { StartFrame, StopFrame } from '../../speech/protocol'
import type { InputDevices } from '../capture/input-devices'
import type { AudioLevels } from '../capture/level-meter'
import type { MicrophoneListener, OpenMicrophone } from '../capture/microphone'
import type { DesktopAccess } from '../desktop-access'
import { RuntimeFailure } from '../failure'
import type { PhoneMicrophone } from '../phone/phone-microphone'
import { SocketPipe } from '../stream/socket-pipe'
import type { SpeechChannel } from '../stream/speech-channel'
import type { SpeechPipe } from '../stream/speech-pipe'
import type { WarmStreams } from '../stream/warm-streams'
import { Dictation } from './dictation'

type StartRequest = ParsedRequest<'POST /sessions/start'>

export interface AttachRequest {
  start: StartFrame
  wsUrl: string
  sessionToken: string
  serverReadyEvent: boolean
  channel: boolean
  warmHandleId?: number
}

type AttachReply = ParsedReply<'POST /sessions/:id/online-asr/start'>

export interface DictationsParts {
  devices: InputDevices
  openMicrophone: OpenMicrophone
  phone: PhoneMicrophone
  desktop: DesktopAccess
  channel: SpeechChannel
  warm: WarmStreams
  userDataFolder: string
  emit: Emit
}

interface Running {
  dictation: Dictation
  focusToken: string
  usesPhone: boolean
}

const PHONE_PREFIX = 'phone:'

/** The running dictations, by the session ids that the main process uses for them. */
export class Dictations {
  readonly #parts: DictationsParts
  readonly #running = new Map<string, Running>()
  #isStarting = false

  constructor(parts: DictationsParts) {
    this.#parts = parts
  }

  get isStreaming(): boolean {
    return [...this.#running.values()].some(({ dictation }) => dictation.isStreaming)
  }

  async start(request: StartRequest) {
    this.#forgetEnded()
    if (this.#isStarting || [...this.#running.values()].some(({ dictation }) => dictation.isCapturing)) {
      throw new RuntimeFailure('mic_busy', 'The microphone capture is already active', MICROPHONE)
    }
    this.#isStarting = true
    try {
      return await this.#start(request)
    } finally {
      this.#isStarting = false
    }
  }

  /** Connects a dictation to a speech stream. Returns at once: events report how the connection goes. */
  attach(id: string, request: AttachRequest): AttachReply {
    const { dictation } = this.#get(id)
    const warm = request.warmHandleId ? this.#parts.warm.claim(request.warmHandleId) : null
    dictation.attach(warm ?? this.#openPipe(request), request.start, request.serverReadyEvent)
    return { warmAdopted: warm !== null, warmServerReady: warm !== null && request.serverReadyEvent }
  }

  async releaseCapture(id: string): Promise<{ captureStopped: boolean }> {
    await this.#get(id).dictation.releaseCapture()
    return { captureStopped: true }
  }

  async stop(id: string, frame: StopFrame) {
    const { dictation, focusToken } = this.#get(id)
    this.#parts.desktop.dictationStopped()
    try {
      const transcript = await dictation.stop(frame)
      return { sessionId: id, language: frame.language, focusSnapshot: focusToken, ...transcript }
    } finally {
      this.#running.delete(id)
    }
  }

  /**
   * Cancels a dictation and deletes its recording. One that has ended by itself keeps its recording, and an
   * unknown id is no error.
   */
  async cancel(id: string): Promise<void> {
    this.#forgetEnded()
    const running = this.#running.get(id)
    this.#running.delete(id)
    await running?.dictation.cancel()
  }

  levels(id: string): AudioLevels {
    return this.#get(id).dictation.levels()
  }

  /**
   * Ends the running recordings, except those of phones, when no microphone is left. While there is another
   * one, the sound server moves them there.
   */
  async followDevices(): Promise<void> {
    // Does nothing when the sound server doesn't answer: if it is only busy, it may still record. When it is
    // gone, every recorder ends by itself.
    const devices = await this.#parts.devices.list().catch(() => null)
    if (devices?.length !== 0) return
    for (const { dictation, usesPhone } of this.#running.values()) {
      if (!usesPhone) dictation.loseMicrophone()
    }
  }

  /** Closes all microphones and finishes the recordings. */
  async close(): Promise<void> {
    await Promise.allSettled([...this.#running.values()].map(({ dictation }) => dictation.releaseCapture()))
  }

  async #start({
    mode,
    audioDeviceId,
    phoneCaptureId,
    recordingsDir,
  }: StartRequest): Promise<ReplyInput<'POST /sessions/start'>> {
    const { devices, openMicrophone, phone, desktop, userDataFolder, emit } = this.#parts
    const id = randomUUID()
    const usesPhone = audioDeviceId.startsWith(PHONE_PREFIX)
    // The id of the phone's recording, if the user has already started it on the phone.
    let captureId = usesPhone ? phoneCaptureId : undefined
    const open = async (listener: MicrophoneListener) => {
      if (!usesPhone) return openMicrophone(await devices.find(audioDeviceId), listener)
      // No `await` between asking the phone to record and waiting for that: a refusal could lose its reason.
      captureId ??= phone.record(audioDeviceId.slice(PHONE_PREFIX.length))
      return phone.openMicrophone(captureId, id, listener.sound)
    }
    const recordingsFolder = recordingsDir ?? path.join(userDataFolder, 'recordings')
    const [dictation, target] = await Promise.all([
      Dictation.start({ id, recordingsFolder, openMicrophone: open, emit }),
      desktop.activeTarget().catch(() => null),
    ])
    desktop.dictationStarted()
    this.#running.set(id, { dictation, focusToken: target?.focusToken ?? 'unknown', usesPhone })
    return {
      sessionId: id,
      startedAt: new Date().toISOString(),
      platform: 'unknown',
      targetApp: target?.processName ?? 'Unknown App',
      audioDeviceId,
      mode,
      trigger: 'click',
      state: 'starting',
      purpose: 'dictation',
      action: 'insert',
      ...(captureId && { phoneCaptureId: captureId }),
    }
  }

  #openPipe({ channel, wsUrl, sessionToken }: AttachRequest): SpeechPipe {
    return (channel && this.#parts.channel.openPipe()) || new SocketPipe(wsUrl, sessionToken)
  }

  #get(id: string): Running {
    const running = this.#running.get(id)
    if (running) return running
    throw new RuntimeFailure('asr_session_missing', 'There is no such session', {
      category: 'config',
      status: 404,
    })
  }

  #forgetEnded(): void {
    for (const [id, { dictation }] of this.#running) {
      if (dictation.isOver && !dictation.isCapturing) this.#running.delete(id)
    }
  }
}

const MICROPHONE = { category: 'config', status: 409 }
