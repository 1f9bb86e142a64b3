import type { AudioLevels, DictationSession, InsertTargetState } from '#shared/dictation/records'
import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import {
  type AnnouncedHotkey,
  type Answered,
  type Asked,
  type CaptureRequest,
  type HotkeyOptions,
  type InsertReply,
  type InsertRequest,
  type MuteReply,
  type OnlineAsrConfig,
  type PhoneMicSessionState,
  type ReplayReply,
  type ReplayRequest,
  type RuntimeRequest,
  runtimeRequests,
  type SelectionReply,
  type SpeechStreamConfig,
  type StopOptions,
  type SystemAudioMuteRecord,
} from '#shared/runtime/requests'
import type { AudioDevice, PermissionReport, RuntimeStatus } from '#shared/snapshot/records'
import { endsWithin } from '../base/ends-within'
import { logWarning, mainLog } from '../base/log'
import { platformName } from '../base/platform'
import { isAppQuitting } from '../base/quitting'
import { RuntimeEvents } from './events'
import type { RuntimeCommand, RuntimeProgram } from './program'

const REQUEST_TIMEOUT_MS = 5_000
const INSERT_TIMEOUT_MS = 13_000
const LEVELS_TIMEOUT_MS = 500
const MUTE_TIMEOUT_MS = 10_000
const PHONE_CONFIG_TIMEOUT_MS = 10_000
const PHONE_STATE_TIMEOUT_MS = 3_000
const START_TIMEOUT_MS = 10_000
const NO_LIMIT = null
/** The answer says itself that it is a refusal. */
const ALSO_REFUSED = { isAnswerWhenRefused: true }
/** A start that hangs this long will not come back: the next one begins with a new program. */
const STALLED_START_LIMIT_MS = 30_000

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
      this.#ask('GET /permissions').catch(() => ({ ...unknown, notes: [] })),
      this.#ask('GET /devices').catch(() => this.#lastDevices),
      this.getActiveTarget().catch(() => null),
    ])
    this.#lastDevices = devices
    return { runtime: this.getStatus(), permissions, devices, target }
  }

  // Dictations

  /** Captures from here on. */
  async startSession(request: CaptureRequest): Promise<DictationSession> {
    await this.start()
    if (this.#stalledStartSince !== null && Date.now() - this.#stalledStartSince >= STALLED_START_LIMIT_MS) {
      this.#stalledStartSince = null
      await this.restart()
    }
    const starting = this.#ask('POST /sessions/start', request, { timeout: NO_LIMIT })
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
  async attachOnlineAsr(sessionId: string, config: OnlineAsrConfig) {
    await this.start()
    return this.#ask('POST /sessions/:id/online-asr/start', config, { sessionId, timeout: NO_LIMIT })
  }

  /** False when the microphone is still held. */
  releaseCapture(sessionId: string) {
    return this.#ask('POST /sessions/:id/release-capture', undefined, { sessionId })
  }

  /** Answers when the text is there, or surely won't come. */
  stopSession(sessionId: string, { appContext, ...options }: StopOptions) {
    const request = { ...options, app_context: appContext }
    return this.#ask('POST /sessions/:id/stop', request, { sessionId, timeout: NO_LIMIT })
  }

  cancelSession(sessionId: string): Promise<void> {
    return this.#ask('POST /sessions/:id/cancel', undefined, { sessionId })
  }

  /** Polled many times a second: silence when there is nothing to hear, or no answer in time. */
  async getAudioLevels(sessionId: string): Promise<AudioLevels> {
    const silence = { levels: new Array<number>(16).fill(0), peak: 0 }
    if (!this.isReady) return silence
    try {
      const limits = { sessionId, timeout: LEVELS_TIMEOUT_MS }
      return await this.#ask('GET /sessions/:id/levels', undefined, limits)
    } catch (error) {
      return { ...silence, timedOut: error instanceof Error && error.name === 'TimeoutError' }
    }
  }

  // Streams opened ahead, and the persistent channel

  async warmUpWs(config: SpeechStreamConfig) {
    await this.start()
    return this.#ask('POST /warm/up', config, { timeout: NO_LIMIT })
  }

  async warmDropWs(warmHandleId: number): Promise<void> {
    if (this.isReady) await this.#ask('POST /warm/drop', { warmHandleId }).catch(() => {})
  }

  openAsrChannel(config: Asked<'POST /channel/open'>): Promise<void> {
    return this.#ask('POST /channel/open', config)
  }

  updateAsrChannelToken(sessionToken: string): Promise<void> {
    return this.#ask('POST /channel/token', { sessionToken })
  }

  async closeAsrChannel(): Promise<void> {
    if (this.isReady) await this.#ask('POST /channel/close')
  }

  async reconnectAsrChannel(): Promise<void> {
    if (this.isReady) await this.#ask('POST /channel/reconnect')
  }

  async isAsrChannelAvailable(): Promise<boolean> {
    return (await this.#ask('GET /channel/status')).available
  }

  // The focused application

  getActiveTarget(): Promise<InsertTargetState | null> {
    return this.#ask('GET /targets/active')
  }

  /** Not one of our own windows, but where the user was before they turned to it. */
  getOutsideTarget(): Promise<InsertTargetState | null> {
    return this.#ask('GET /targets/outside')
  }

  /** What lies under a point of the screen, in pixels. */
  async probeTargetAtPoint(point: { x: number; y: number }): Promise<InsertTargetState> {
    await this.start()
    return this.#ask('POST /targets/point', point)
  }

  insertText(request: InsertRequest): Promise<InsertReply> {
    return this.#ask('POST /insert', request, { timeout: INSERT_TIMEOUT_MS })
  }

  /** Gives the focus to what lies under a point of the screen, in pixels; null when nothing there takes it. */
  focusPoint(point: { x: number; y: number }): Promise<InsertTargetState | null> {
    return this.#ask('POST /targets/focus', point, { timeout: INSERT_TIMEOUT_MS })
  }

  /** Afterwards the clipboard is as it was. False when the application didn't take it. */
  async paste(request: Asked<'POST /paste'>): Promise<boolean> {
    return (await this.#ask('POST /paste', request, { timeout: INSERT_TIMEOUT_MS })).pasted
  }

  /** Presses the key that sends a message. */
  submit(request: Asked<'POST /submit'>) {
    return this.#ask('POST /submit', request, { timeout: INSERT_TIMEOUT_MS })
  }

  async readSelection(): Promise<SelectionReply> {
    await this.start()
    return this.#ask('POST /selection/read', undefined, { timeout: NO_LIMIT })
  }

  async readTextContext() {
    await this.start()
    return this.#ask('POST /text-context/read', undefined, { timeout: NO_LIMIT })
  }

  /** Has the desktop ask its user all that it asks before a program hears keys and types. Answers when they have. */
  async requestAccessibility(): Promise<boolean> {
    await this.start()
    const report = await this.#ask('POST /permissions/request', undefined, { timeout: NO_LIMIT })
    return report.accessibility === 'granted'
  }

  // Keys

  /** Names all hotkeys before any of them is registered: some desktops ask their user about them. */
  async announceHotkeys(hotkeys: AnnouncedHotkey[]): Promise<void> {
    await this.#ask('POST /hotkeys/announce', { hotkeys }).catch(error =>
      logWarning('[nuv] hotkeys could not be announced', error),
    )
  }

  async registerHotkey(
    id: string,
    accelerator: string,
    options: HotkeyOptions = {},
  ): Promise<Answered<'POST /hotkeys/register'>> {
    await this.start()
    try {
      return await this.#ask('POST /hotkeys/register', { ...options, id, accelerator }, ALSO_REFUSED)
    } catch (error) {
      return { ok: false, error: 'other', message: error instanceof Error ? error.message : String(error) }
    }
  }

  unregisterHotkey(id: string): Promise<Answered<'POST /hotkeys/unregister'>> {
    const unknown = { ok: false, removed: false }
    return this.#ask('POST /hotkeys/unregister', { id }, ALSO_REFUSED).catch(() => unknown)
  }

  async clearHotkeys(): Promise<void> {
    if (this.isReady) await this.#ask('POST /hotkeys/clear').catch(() => {})
  }

  /** Until it stops, keys come as `hotkey-recorded` and registered hotkeys stay silent. */
  async startHotkeyRecording(): Promise<void> {
    await this.start()
    await this.#ask('POST /hotkeys/recording/start')
  }

  async stopHotkeyRecording(): Promise<void> {
    if (this.isReady) await this.#ask('POST /hotkeys/recording/stop').catch(() => {})
  }

  async startKeyboardObserver(): Promise<void> {
    if (platformName() !== 'macos') return
    await this.start()
    await this.#ask('POST /keyboard-observer/start')
  }

  async stopKeyboardObserver(): Promise<void> {
    if (platformName() === 'macos') await this.#ask('POST /keyboard-observer/stop').catch(() => {})
  }

  /** While one of these applications is in front, hotkeys are not reported. */
  async setSilentMode(config: { enabled: boolean; identifiers: string[] }): Promise<void> {
    await this.start()
    await this.#ask('POST /silent-mode/set', config)
  }

  // The speaker

  async muteSystemAudio(): Promise<MuteReply> {
    await this.start()
    return this.#ask('POST /system-audio/mute', undefined, { timeout: MUTE_TIMEOUT_MS })
  }

  /** After a crash the sound comes back through the next program, which is started for it. */
  async restoreSystemAudio(record: SystemAudioMuteRecord): Promise<string> {
    if (!this.isReady && !isAppQuitting()) await this.start().catch(() => {})
    return (await this.#ask('POST /system-audio/restore', { record })).result
  }

  // Phones and watches

  async configurePhoneMic(config: Asked<'POST /phone-mic/config'>) {
    await this.start()
    return this.#ask('POST /phone-mic/config', config, { timeout: PHONE_CONFIG_TIMEOUT_MS })
  }

  getPhoneMicStatus() {
    return this.#ask('GET /phone-mic/status')
  }

  createPhoneMicPairing(ttlSeconds: number) {
    return this.#ask('POST /phone-mic/pairing', { ttlSeconds })
  }

  async cancelPhoneMicPairing(): Promise<void> {
    if (this.isReady) await this.#ask('POST /phone-mic/pairing/cancel')
  }

  async sendPhoneMicSessionState(state: PhoneMicSessionState): Promise<void> {
    if (!this.isReady) return
    await this.#ask('POST /phone-mic/session-state', state, { timeout: PHONE_STATE_TIMEOUT_MS })
  }

  // Developer tools

  async replayAsr(request: ReplayRequest): Promise<ReplayReply> {
    await this.start()
    return this.#ask('POST /debug/replay-asr', request, { timeout: NO_LIMIT })
  }

  async probeWsConnect(request: Asked<'POST /debug/probe-ws-connect'>) {
    await this.start()
    return this.#ask('POST /debug/probe-ws-connect', request, { timeout: NO_LIMIT })
  }

  warn(text: string): void {
    mainLog(text, 'warn')
  }

  async #ask<Request extends RuntimeRequest>(
    request: Request,
    ...[asked, { sessionId = '', timeout = REQUEST_TIMEOUT_MS, isAnswerWhenRefused } = {}]: Question<Request>
  ): Promise<Answered<Request>> {
    const [method, template = ''] = request.split(' ') as [RuntimeCommand['method'], string]
    // Some session ids come from pages: none may lead to another command.
    const path = template.replace(':id', () => encodeURIComponent(sessionId))
    const { status, body } = await this.#program.send({ method, path, body: asked ?? undefined, timeout })
    if (isAnswerWhenRefused || (status >= 200 && status < 300)) {
      return runtimeRequests[request].answered.parse(JSON.parse(body)) as Answered<Request>
    }
    // The failure's text ends with the program's own answer, a JSON object that says more.
    const reason = body.trim()
    const failure = new Error(`运行时请求失败 ${path}${reason ? `: ${reason}` : ` (HTTP ${status})`}`)
    // The log has no texts.
    throw Object.assign(failure, { code: parseEmbeddedErrorJson(reason).code })
  }
}

/** What is asked, unless the request says it all. */
type Question<Request extends RuntimeRequest> =
  Asked<Request> extends void
    ? [asked?: undefined, options?: AskOptions]
    : [asked: Asked<Request>, options?: AskOptions]

interface AskOptions extends Partial<Pick<RuntimeCommand, 'timeout'>> {
  /** For the path. */
  sessionId?: string
  isAnswerWhenRefused?: boolean
}
