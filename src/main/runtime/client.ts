import { z } from 'zod'
import type { ProbeWsConnectReply } from '#shared/dev/records'
import {
  type AudioLevels,
  type DictationSession,
  dictationSessionSchema,
  type InsertTargetState,
  insertTargetStateSchema,
} from '#shared/dictation/records'
import {
  type PhoneMicConfigReply,
  type PhoneMicPairingReply,
  type PhoneMicStatusReply,
  phoneMicConfigReplySchema,
  phoneMicPairingReplySchema,
  phoneMicStatusReplySchema,
} from '#shared/phone-mic/records'
import {
  type AudioDevice,
  audioDeviceSchema,
  type PermissionReport,
  permissionReportSchema,
  type RuntimeStatus,
} from '#shared/snapshot/records'
import { endsWithin } from '../base/ends-within'
import { mainLog } from '../base/log'
import { platformName } from '../base/platform'
import { isAppQuitting } from '../base/quitting'
import * as commands from './commands'
import { RuntimeEvents } from './events'
import type { RuntimeAnswer, RuntimeProgram } from './program'

const REQUEST_TIMEOUT_MS = 5_000
const INSERT_TIMEOUT_MS = 13_000
const LEVELS_TIMEOUT_MS = 500
const MUTE_TIMEOUT_MS = 10_000
const PHONE_CONFIG_TIMEOUT_MS = 10_000
const PHONE_STATE_TIMEOUT_MS = 3_000
const START_TIMEOUT_MS = 10_000
const NO_LIMIT = null
/** A start that hangs this long will not come back: the next one begins with a new program. */
const STALLED_START_LIMIT_MS = 30_000

const audioLevelsSchema = z.object({ levels: z.array(z.number()), peak: z.number().optional() })

export interface RuntimeSnapshot {
  runtime: RuntimeStatus
  permissions: PermissionReport
  devices: AudioDevice[]
  target: InsertTargetState | null
}

/** The main process's one way to the runtime program: what it tells, and what it can be asked. */
export class RuntimeClient extends RuntimeEvents {
  readonly #program: RuntimeProgram
  #stalledStartSince: number | null = null
  #lastDevices: AudioDevice[] = []

  constructor(createProgram: (events: RuntimeEvents) => RuntimeProgram) {
    super()
    this.#program = createProgram(this)
  }

  get isReady(): boolean {
    return this.#program.isReady
  }

  getStatus(): RuntimeStatus {
    return this.#program.status()
  }

  /** For a firewall that wants to know who listens. */
  listenerExecutablePath(): string {
    return this.#program.executable
  }

  start(): Promise<void> {
    return this.#program.start()
  }

  shutdown(fast = false): Promise<void> {
    return this.#program.shutdown(fast)
  }

  forceKillSync(): void {
    this.#program.forceKillSync()
  }

  async restart(): Promise<void> {
    await this.shutdown()
    await this.start()
  }

  /** Never fails: what can't be asked is unknown, and devices are those that were known last. */
  async snapshot(): Promise<RuntimeSnapshot> {
    const unknown = { microphone: 'unknown', accessibility: 'unknown' } as const
    try {
      await this.start()
    } catch {
      const permissions = { ...unknown, notes: ['运行时不可用'] }
      return { runtime: this.getStatus(), permissions, devices: this.#lastDevices, target: null }
    }
    const [permissions, devices, target] = await Promise.all([
      this.#get('/permissions')
        .then(reply => permissionReportSchema.parse(reply))
        .catch(() => ({ ...unknown, notes: [] })),
      this.#get('/devices')
        .then(reply => z.array(audioDeviceSchema).parse(reply))
        .catch(() => this.#lastDevices),
      this.getActiveTarget().catch(() => null),
    ])
    this.#lastDevices = devices
    return { runtime: this.getStatus(), permissions, devices, target }
  }

  // Dictations

  /** Captures from here on. */
  async startSession(request: commands.CaptureRequest): Promise<DictationSession> {
    await this.start()
    if (this.#stalledStartSince !== null && Date.now() - this.#stalledStartSince >= STALLED_START_LIMIT_MS) {
      this.#stalledStartSince = null
      await this.restart()
    }
    const starting = this.#post('/sessions/start', request, NO_LIMIT).then(reply =>
      dictationSessionSchema.parse(reply),
    )
    if (await endsWithin(START_TIMEOUT_MS, starting)) return starting
    this.#abandonStalledStart(starting)
    throw new DOMException('Recording start timed out', 'TimeoutError')
  }

  /** Nobody waits for this recording any more: it must not go on unseen. */
  #abandonStalledStart(starting: Promise<DictationSession>): void {
    const since = Date.now()
    const settle = () => {
      if (this.#stalledStartSince === since) this.#stalledStartSince = null
    }
    this.#stalledStartSince = since
    this.warn(
      `[nuv] recording start timed out after ${START_TIMEOUT_MS}ms; waiting for the runtime to finish it`,
    )
    starting.then(({ sessionId }) => {
      settle()
      this.warn(`[nuv] cancelling late recording start ${sessionId} (${Date.now() - since}ms past timeout)`)
      this.cancelSession(sessionId).catch(() => {})
    }, settle)
  }

  /** Sends the sound to the back end, from the first moment of the recording on. */
  async attachOnlineAsr(sessionId: string, config: commands.OnlineAsrConfig): Promise<commands.AttachReply> {
    await this.start()
    const path = sessionPath(sessionId, 'online-asr/start')
    return commands.attachReplySchema.parse(await this.#post(path, config, NO_LIMIT))
  }

  /** False when the microphone is still held. */
  async releaseCapture(sessionId: string): Promise<{ captureStopped: boolean }> {
    const reply = await this.#post(sessionPath(sessionId, 'release-capture'))
    return z.object({ captureStopped: z.boolean().default(true) }).parse(reply)
  }

  /** Answers when the text is there, or surely won't come. */
  async stopSession(
    sessionId: string,
    { appContext, ...options }: commands.StopOptions,
  ): Promise<commands.StopReply> {
    const body = { ...options, app_context: appContext }
    return commands.stopReplySchema.parse(await this.#post(sessionPath(sessionId, 'stop'), body, NO_LIMIT))
  }

  async cancelSession(sessionId: string): Promise<void> {
    await this.#post(sessionPath(sessionId, 'cancel'))
  }

  /** Polled many times a second: silence when there is nothing to hear, or no answer in time. */
  async getAudioLevels(sessionId: string): Promise<AudioLevels> {
    const silence = { levels: new Array<number>(16).fill(0), peak: 0 }
    if (!this.isReady) return silence
    try {
      return audioLevelsSchema.parse(await this.#get(sessionPath(sessionId, 'levels'), LEVELS_TIMEOUT_MS))
    } catch (error) {
      return { ...silence, timedOut: error instanceof Error && error.name === 'TimeoutError' }
    }
  }

  // Streams opened ahead, and the persistent channel

  async warmUpWs(config: commands.SpeechStreamConfig): Promise<commands.WarmReply> {
    await this.start()
    return commands.warmReplySchema.parse(await this.#post('/warm/up', config, NO_LIMIT))
  }

  async warmDropWs(warmHandleId: number): Promise<void> {
    if (this.isReady) await this.#post('/warm/drop', { warmHandleId }).catch(() => {})
  }

  async openAsrChannel(config: commands.AsrChannelConfig): Promise<void> {
    await this.#post('/channel/open', config)
  }

  async updateAsrChannelToken(sessionToken: string): Promise<void> {
    await this.#post('/channel/token', { sessionToken })
  }

  async closeAsrChannel(): Promise<void> {
    if (this.isReady) await this.#post('/channel/close')
  }

  async reconnectAsrChannel(): Promise<void> {
    if (this.isReady) await this.#post('/channel/reconnect')
  }

  async isAsrChannelAvailable(): Promise<boolean> {
    return z.object({ available: z.boolean() }).parse(await this.#get('/channel/status')).available
  }

  // The focused application

  async getActiveTarget(): Promise<InsertTargetState | null> {
    return insertTargetStateSchema.nullable().parse(await this.#get('/targets/active'))
  }

  /** Not one of our own windows, but where the user was before they turned to it. */
  async getOutsideTarget(): Promise<InsertTargetState | null> {
    return insertTargetStateSchema.nullable().parse(await this.#get('/targets/outside'))
  }

  /** What lies under a point of the screen, in pixels. */
  async probeTargetAtPoint(point: { x: number; y: number }): Promise<InsertTargetState> {
    await this.start()
    return insertTargetStateSchema.parse(await this.#post('/targets/point', point))
  }

  async insertText(request: commands.InsertRequest): Promise<commands.InsertReply> {
    return commands.insertReplySchema.parse(await this.#post('/insert', request, INSERT_TIMEOUT_MS))
  }

  /** Gives the focus to what lies under a point of the screen, in pixels; null when nothing there takes it. */
  async focusPoint(point: { x: number; y: number }): Promise<InsertTargetState | null> {
    return insertTargetStateSchema
      .nullable()
      .parse(await this.#post('/targets/focus', point, INSERT_TIMEOUT_MS))
  }

  /** Afterwards the clipboard is as it was. False when the application didn't take it. */
  async paste(request: commands.PasteRequest): Promise<boolean> {
    return z.object({ pasted: z.boolean() }).parse(await this.#post('/paste', request, INSERT_TIMEOUT_MS))
      .pasted
  }

  /** Presses the key that sends a message. */
  async submit(request: commands.SubmitRequest): Promise<commands.SubmitReply> {
    return commands.submitReplySchema.parse(await this.#post('/submit', request, INSERT_TIMEOUT_MS))
  }

  async readSelection(): Promise<commands.SelectionReply> {
    await this.start()
    return commands.selectionReplySchema.parse(await this.#post('/selection/read', undefined, NO_LIMIT))
  }

  async readTextContext(): Promise<commands.TextContextReply> {
    await this.start()
    return commands.textContextReplySchema.parse(await this.#post('/text-context/read', undefined, NO_LIMIT))
  }

  /** Has the desktop ask its user all that it asks before a program hears keys and types. Answers when they have. */
  async requestAccessibility(): Promise<boolean> {
    await this.start()
    const reply = await this.#post('/permissions/request', undefined, NO_LIMIT)
    return permissionReportSchema.parse(reply).accessibility === 'granted'
  }

  // Keys

  /** Names all hotkeys before any of them is registered: some desktops ask their user about them. */
  async announceHotkeys(hotkeys: commands.AnnouncedHotkey[]): Promise<void> {
    await this.#post('/hotkeys/announce', { hotkeys }).catch(error => this.warn(String(error)))
  }

  async registerHotkey(
    id: string,
    accelerator: string,
    { swallow = false, allowReserved = false }: commands.HotkeyOptions = {},
  ): Promise<commands.HotkeyReply> {
    await this.start()
    try {
      const reply = await this.#send('/hotkeys/register', { id, accelerator, swallow, allowReserved })
      return commands.hotkeyReplySchema.parse(JSON.parse(reply.body))
    } catch (error) {
      return { ok: false, error: 'other', message: error instanceof Error ? error.message : String(error) }
    }
  }

  async unregisterHotkey(id: string): Promise<commands.UnregisterReply> {
    try {
      const reply = await this.#send('/hotkeys/unregister', { id })
      return commands.unregisterReplySchema.parse(JSON.parse(reply.body))
    } catch {
      return { ok: false, removed: false }
    }
  }

  async clearHotkeys(): Promise<void> {
    if (this.isReady) await this.#send('/hotkeys/clear', {}).catch(() => {})
  }

  /** Until it stops, keys come as `hotkey-recorded` and registered hotkeys stay silent. */
  async startHotkeyRecording(): Promise<void> {
    await this.start()
    await this.#post('/hotkeys/recording/start')
  }

  async stopHotkeyRecording(): Promise<void> {
    if (this.isReady) await this.#post('/hotkeys/recording/stop').catch(() => {})
  }

  async startKeyboardObserver(): Promise<void> {
    if (platformName() !== 'macos') return
    await this.start()
    await this.#post('/keyboard-observer/start')
  }

  async stopKeyboardObserver(): Promise<void> {
    if (platformName() === 'macos') await this.#post('/keyboard-observer/stop').catch(() => {})
  }

  /** While one of these applications is in front, hotkeys are not reported. */
  async setSilentMode(config: { enabled: boolean; identifiers: string[] }): Promise<void> {
    await this.start()
    await this.#post('/silent-mode/set', config)
  }

  // The speaker

  async muteSystemAudio(): Promise<commands.MuteReply> {
    await this.start()
    return commands.muteReplySchema.parse(await this.#post('/system-audio/mute', {}, MUTE_TIMEOUT_MS))
  }

  /** After a crash the sound comes back through the next program, which is started for it. */
  async restoreSystemAudio(record: commands.SystemAudioMuteRecord): Promise<string> {
    if (!this.isReady && !isAppQuitting()) await this.start().catch(() => {})
    return z.object({ result: z.string() }).parse(await this.#post('/system-audio/restore', { record }))
      .result
  }

  // Phones and watches

  async configurePhoneMic(config: commands.PhoneMicConfig): Promise<PhoneMicConfigReply> {
    await this.start()
    return phoneMicConfigReplySchema.parse(
      await this.#post('/phone-mic/config', config, PHONE_CONFIG_TIMEOUT_MS),
    )
  }

  async getPhoneMicStatus(): Promise<PhoneMicStatusReply> {
    return phoneMicStatusReplySchema.parse(await this.#get('/phone-mic/status'))
  }

  async createPhoneMicPairing(ttlSeconds: number): Promise<PhoneMicPairingReply> {
    return phoneMicPairingReplySchema.parse(await this.#post('/phone-mic/pairing', { ttlSeconds }))
  }

  async cancelPhoneMicPairing(): Promise<void> {
    if (this.isReady) await this.#post('/phone-mic/pairing/cancel', {})
  }

  async sendPhoneMicSessionState(state: commands.PhoneMicSessionState): Promise<void> {
    if (this.isReady) await this.#post('/phone-mic/session-state', state, PHONE_STATE_TIMEOUT_MS)
  }

  // Developer tools

  async replayAsr(request: commands.ReplayRequest): Promise<commands.ReplayReply> {
    await this.start()
    return commands.replayReplySchema.parse(await this.#post('/debug/replay-asr', request, NO_LIMIT))
  }

  async probeWsConnect(request: commands.ProbeRequest): Promise<ProbeWsConnectReply> {
    await this.start()
    return (await this.#post('/debug/probe-ws-connect', request, NO_LIMIT)) as ProbeWsConnectReply
  }

  warn(text: string): void {
    mainLog(text, 'warn')
  }

  async #get(path: string, timeout = REQUEST_TIMEOUT_MS): Promise<unknown> {
    return readAnswer(path, await this.#program.send({ method: 'GET', path, timeout }))
  }

  async #post(path: string, body?: object, timeout?: number | null): Promise<unknown> {
    return readAnswer(path, await this.#send(path, body, timeout))
  }

  #send(path: string, body?: object, timeout: number | null = REQUEST_TIMEOUT_MS): Promise<RuntimeAnswer> {
    return this.#program.send({ method: 'POST', path, body, timeout })
  }
}

/** Some session ids come from pages: none may lead to another command. */
function sessionPath(sessionId: string, command: string): string {
  return `/sessions/${encodeURIComponent(sessionId)}/${command}`
}

/** The failure's text ends with the program's own answer, a JSON object that says more. */
function readAnswer(path: string, { status, body }: RuntimeAnswer): unknown {
  if (status >= 200 && status < 300) return JSON.parse(body)
  const reason = body.trim()
  throw new Error(`运行时请求失败 ${path}${reason ? `: ${reason}` : ` (HTTP ${status})`}`)
}
