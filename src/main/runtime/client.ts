import type { AudioLevels, DictationSession, InsertTargetState } from '#shared/dictation/records'
import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import {
  type AnnouncedHotkey,
  type CaptureRequest,
  type HotkeyOptions,
  type InsertReply,
  type InsertRequest,
  type MuteReply,
  type OnlineAsrConfig,
  type ParsedReply,
  type PhoneMicSessionState,
  type ReplayReply,
  type ReplayRequest,
  type RequestInput,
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
/**
 * For requests whose answer itself says whether they were refused: an HTTP error status doesn't throw then.
 */
const ALSO_REFUSED = { isAnswerWhenRefused: true }
/** If a recording's start still hangs this long after its timeout, the next restarts the runtime program. */
const STALLED_START_LIMIT_MS = 30_000

export interface RuntimeSnapshot {
  runtime: RuntimeStatus
  permissions: PermissionReport
  devices: AudioDevice[]
  target: InsertTargetState | null
}

/** The main process's connection to the runtime program: its events, and all requests to it. */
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

  /** Path of the runtime program, for the firewall rule that lets phones connect to it. */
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

  /**
   * Asks the runtime program for its permissions, the microphones and the focused window. Never fails:
   * unavailable permissions are "unknown", and the microphones are the last known ones.
   */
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

  // Requests about a dictation

  /** Starts recording a dictation. Rejects when the runtime program takes longer than 10 s. */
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

  /**
   * Cancels a recording that has started too late, since its dictation has already failed and nothing else
   * would stop it.
   */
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

  /** Begins to send the recording to the back end, from its first sample on. */
  async attachOnlineAsr(sessionId: string, config: OnlineAsrConfig) {
    await this.start()
    return this.#ask('POST /sessions/:id/online-asr/start', config, { sessionId, timeout: NO_LIMIT })
  }

  /** Closes the microphone before the session is stopped. `captureStopped` is false when it is still open. */
  releaseCapture(sessionId: string) {
    return this.#ask('POST /sessions/:id/release-capture', undefined, { sessionId })
  }

  /** Stops a session. Resolves when its text has arrived, and rejects when that certainly won't come. */
  stopSession(sessionId: string, { appContext, ...options }: StopOptions) {
    const request = { ...options, app_context: appContext }
    return this.#ask('POST /sessions/:id/stop', request, { sessionId, timeout: NO_LIMIT })
  }

  cancelSession(sessionId: string): Promise<void> {
    return this.#ask('POST /sessions/:id/cancel', undefined, { sessionId })
  }

  /**
   * Returns the current sound levels, which are polled many times a second. They are 0 when nothing is
   * recorded, and when the request fails or takes too long.
   */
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

  // Requests about connections to the back end that are opened before a dictation

  async warmUpWs(config: SpeechStreamConfig) {
    await this.start()
    return this.#ask('POST /warm/up', config, { timeout: NO_LIMIT })
  }

  async warmDropWs(warmHandleId: number): Promise<void> {
    if (this.isReady) await this.#ask('POST /warm/drop', { warmHandleId }).catch(() => {})
  }

  openAsrChannel(config: RequestInput<'POST /channel/open'>): Promise<void> {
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

  // Requests about the focused application and its text

  getActiveTarget(): Promise<InsertTargetState | null> {
    return this.#ask('GET /targets/active')
  }

  /**
   * Returns the focused window. If there is none, or it is one of the application's own, returns the last
   * other one.
   */
  getOutsideTarget(): Promise<InsertTargetState | null> {
    return this.#ask('GET /targets/outside')
  }

  /** Returns the window at a point of the screen, given in pixels. */
  async probeTargetAtPoint(point: { x: number; y: number }): Promise<InsertTargetState> {
    await this.start()
    return this.#ask('POST /targets/point', point)
  }

  insertText(request: InsertRequest): Promise<InsertReply> {
    return this.#ask('POST /insert', request, { timeout: INSERT_TIMEOUT_MS })
  }

  /**
   * Focuses the window at a point of the screen, given in pixels. Resolves to `null` when nothing there takes
   * the focus.
   */
  focusPoint(point: { x: number; y: number }): Promise<InsertTargetState | null> {
    return this.#ask('POST /targets/focus', point, { timeout: INSERT_TIMEOUT_MS })
  }

  /**
   * Pastes text or files into an application, and then restores the clipboard. Resolves to false when the
   * application didn't accept them.
   */
  async paste(request: RequestInput<'POST /paste'>): Promise<boolean> {
    return (await this.#ask('POST /paste', request, { timeout: INSERT_TIMEOUT_MS })).pasted
  }

  /** Presses the key that sends a message in the focused application. */
  submit(request: RequestInput<'POST /submit'>) {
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

  /**
   * Makes the desktop ask the user for everything that a program needs to watch keys and to type. Resolves
   * when they have answered, to true if they agreed.
   */
  async requestAccessibility(): Promise<boolean> {
    await this.start()
    const report = await this.#ask('POST /permissions/request', undefined, { timeout: NO_LIMIT })
    return report.accessibility === 'granted'
  }

  // Requests about hotkeys

  /**
   * Tells the runtime program all hotkeys before any of them is registered, since some desktops ask the user
   * about them.
   */
  async announceHotkeys(hotkeys: AnnouncedHotkey[]): Promise<void> {
    await this.#ask('POST /hotkeys/announce', { hotkeys }).catch(error =>
      logWarning('[nuv] hotkeys could not be announced', error),
    )
  }

  async registerHotkey(
    id: string,
    accelerator: string,
    options: HotkeyOptions = {},
  ): Promise<ParsedReply<'POST /hotkeys/register'>> {
    await this.start()
    try {
      return await this.#ask('POST /hotkeys/register', { ...options, id, accelerator }, ALSO_REFUSED)
    } catch (error) {
      return { ok: false, error: 'other', message: error instanceof Error ? error.message : String(error) }
    }
  }

  unregisterHotkey(id: string): Promise<ParsedReply<'POST /hotkeys/unregister'>> {
    const unknown = { ok: false, removed: false }
    return this.#ask('POST /hotkeys/unregister', { id }, ALSO_REFUSED).catch(() => unknown)
  }

  async clearHotkeys(): Promise<void> {
    if (this.isReady) await this.#ask('POST /hotkeys/clear').catch(() => {})
  }

  /**
   * Lets the user choose a hotkey: until `stopHotkeyRecording`, pressed keys come as `hotkey-recorded`
   * events, and registered hotkeys do nothing.
   */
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

  /** Sets the applications in which hotkeys aren't reported while they have the focus. */
  async setSilentMode(config: { enabled: boolean; identifiers: string[] }): Promise<void> {
    await this.start()
    await this.#ask('POST /silent-mode/set', config)
  }

  // Requests about the computer's sound

  async muteSystemAudio(): Promise<MuteReply> {
    await this.start()
    return this.#ask('POST /system-audio/mute', undefined, { timeout: MUTE_TIMEOUT_MS })
  }

  /**
   * Restores the computer's sound after a mute. If the runtime program has crashed since, it is started again
   * for that.
   */
  async restoreSystemAudio(record: SystemAudioMuteRecord): Promise<string> {
    if (!this.isReady && !isAppQuitting()) await this.start().catch(() => {})
    return (await this.#ask('POST /system-audio/restore', { record })).result
  }

  // Requests about phones and watches that serve as the microphone

  async configurePhoneMic(config: RequestInput<'POST /phone-mic/config'>) {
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

  // Requests of the developer tools

  async replayAsr(request: ReplayRequest): Promise<ReplayReply> {
    await this.start()
    return this.#ask('POST /debug/replay-asr', request, { timeout: NO_LIMIT })
  }

  async probeWsConnect(request: RequestInput<'POST /debug/probe-ws-connect'>) {
    await this.start()
    return this.#ask('POST /debug/probe-ws-connect', request, { timeout: NO_LIMIT })
  }

  warn(text: string): void {
    mainLog(text, 'warn')
  }

  async #ask<Request extends RuntimeRequest>(
    request: Request,
    ...[asked, { sessionId = '', timeout = REQUEST_TIMEOUT_MS, isAnswerWhenRefused } = {}]: Question<Request>
  ): Promise<ParsedReply<Request>> {
    const [method, template = ''] = request.split(' ') as [RuntimeCommand['method'], string]
    // Session ids can come from pages. Encoded, they can't change the path to that of another command.
    const path = template.replace(':id', () => encodeURIComponent(sessionId))
    const { status, body } = await this.#program.send({ method, path, body: asked ?? undefined, timeout })
    if (isAnswerWhenRefused || (status >= 200 && status < 300)) {
      return runtimeRequests[request].answered.parse(JSON.parse(body)) as ParsedReply<Request>
    }
    // The message of the error ends with the runtime program's answer, a JSON object with more details.
    const reason = body.trim()
    const failure = new Error(`运行时请求失败 ${path}${reason ? `: ${reason}` : ` (HTTP ${status})`}`)
    // Add the error's code: the log contains only the codes of errors, not their messages.
    throw Object.assign(failure, { code: parseEmbeddedErrorJson(reason).code })
  }
}

/** Arguments of a request. Its body can be left out when the request needs none. */
type Question<Request extends RuntimeRequest> =
  RequestInput<Request> extends void
    ? [asked?: undefined, options?: AskOptions]
    : [asked: RequestInput<Request>, options?: AskOptions]

interface AskOptions extends Partial<Pick<RuntimeCommand, 'timeout'>> {
  /** Replaces `:id` in the path of the request. */
  sessionId?: string
  isAnswerWhenRefused?: boolean
}
