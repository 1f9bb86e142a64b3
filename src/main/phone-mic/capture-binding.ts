import type { DictationSession, HudNotice } from '#shared/dictation/records'
import type { PhoneMicDeviceKind } from '#shared/phone-mic/records'
import type { WireEvents } from '#shared/runtime/events'
import type { PhoneMicSessionState } from '#shared/runtime/requests'
import { devLog } from '../base/dev-log'
import { isSessionSuperseded } from '../base/dictation'
import type { PhoneCaptureReference, SessionCancelOptions } from '../base/dictation-records'
import {
  type PhoneMicrophone,
  type PhonePhaseReport,
  phoneDeviceIdFromAudioDevice,
} from '../base/phone-microphone'
import { isTerminalPhonePhase, phoneSessionPhase } from './phone-phases'

/** How long a device's word counts that comes before its dictation. */
const EARLY_CAPTURE_EVENT_TTL_MS = 5000

type CaptureEvent = WireEvents['phone-mic-capture-start']
type CancelEvent = WireEvents['phone-mic-capture-cancel']
type LossEvent = WireEvents['phone-mic-capture-lost']

export interface PhoneCapture {
  readonly deviceId: string
  readonly deviceKind: PhoneMicDeviceKind
  /** Null as long as only the runtime program knows it. */
  captureId: string | null
  /** Null until its dictation exists. */
  sessionId: string | null
  /** A dictation is being started for it. */
  isStarting: boolean
  /** What the user has asked of it; nothing takes back a cancel. */
  wish: 'record' | 'stop' | 'cancel'
  /** What the device was told last. */
  lastPhase: PhonePhaseReport['phase'] | null
}

/** How the binding reaches the dictation. */
export interface PhoneSessions {
  /** A dictation runs or starts. */
  isBusy(): boolean
  isSignedIn(): Promise<boolean>
  active(): DictationSession | null
  start(capture: PhoneCaptureReference): Promise<unknown>
  stop(): Promise<unknown>
  cancel(options: SessionCancelOptions): Promise<unknown>
}

export interface CaptureDevices {
  kindOf(deviceId: string): PhoneMicDeviceKind
  setCapturing(deviceId: string, capturing: boolean): void
  markLost(deviceId: string): void
  /** Shows on the device what becomes of its recording. */
  tell(state: PhoneMicSessionState): Promise<void>
}

const STOPPED_NOTICE = { phone: '手机已停止录音', watch: '手表已停止录音' }
const LOST_NOTICE = { phone: '手机已断开', watch: '手表已断开' }
const LOSS_REASONS = ['disconnected', 'timeout', 'replaced', 'revoked', 'disabled']

/** Null when the user has stopped it themselves. A call, for one, sends the phone's application to the background. */
function stoppedNotice(
  { reason }: CancelEvent,
  { deviceKind }: Pick<PhoneCapture, 'deviceKind'>,
): string | null {
  return reason === 'background' || reason === 'hidden' ? STOPPED_NOTICE[deviceKind] : null
}

/**
 * Ties a recording on a phone or watch to its dictation. Either side may begin, stop and cancel, and their words
 * may cross: there is one capture, and whoever comes back from waiting looks whether it is still the same.
 */
export class CaptureBinding implements Omit<PhoneMicrophone, 'resolveDictationSource' | 'deviceKind'> {
  readonly #sessions: PhoneSessions
  readonly #devices: CaptureDevices
  /** Shows a Chinese text in the user's language. */
  readonly #notify: (message: string) => void
  #capture: PhoneCapture | null = null
  /** A stop or cancel that no capture fits yet, by device. */
  readonly #early = new Map<string, { kind: 'stop' | 'cancel'; event: CancelEvent; at: number }>()

  constructor(sessions: PhoneSessions, devices: CaptureDevices, notify: (message: string) => void) {
    this.#sessions = sessions
    this.#devices = devices
    this.#notify = notify
  }

  // What the device says.

  async handleCaptureStart({ deviceId, captureId }: CaptureEvent): Promise<void> {
    if (this.#capture || this.#sessions.isBusy()) return this.#reject(captureId, 'session_busy')
    const capture = this.#begin({ deviceId, captureId, sessionId: null })
    try {
      const isSignedIn = await this.#sessions.isSignedIn()
      if (!this.#isCurrent(capture) || capture.sessionId) return
      if (!isSignedIn) return this.#finish(capture, { phase: 'error', code: 'not_signed_in' })
      if (capture.wish === 'cancel') return this.#finish(capture, { phase: 'cancelled' })
      capture.isStarting = true
      this.#devices.setCapturing(deviceId, true)
      await this.#sessions.start({ deviceId, captureId })
      // Another dictation began in the meantime and stands in its place.
      if (!capture.sessionId) this.#finish(capture, { phase: 'error', code: 'session_busy' })
    } catch (error) {
      if (capture.sessionId && capture.sessionId === this.#sessions.active()?.sessionId) return
      const isCancelled = capture.wish === 'cancel' || isSessionSuperseded(error)
      this.#finish(capture, isCancelled ? { phase: 'cancelled' } : { phase: 'error', code: 'start_failed' })
    }
  }

  async handleCaptureStop(event: CaptureEvent): Promise<void> {
    const capture = this.#match(event)
    if (!capture) this.#early.set(event.deviceId, { kind: 'stop', event, at: Date.now() })
    else if (capture.wish === 'record') {
      capture.wish = 'stop'
      if (capture.sessionId) await this.#stop(capture)
    }
  }

  async handleCaptureCancel(event: CancelEvent): Promise<void> {
    const capture = this.#match(event)
    if (!capture) this.#early.set(event.deviceId, { kind: 'cancel', event, at: Date.now() })
    else await this.#cancel(capture, stoppedNotice(event, capture))
  }

  async handleCaptureLost(event: LossEvent): Promise<void> {
    const { deviceId, reason } = event
    if (LOSS_REASONS.includes(reason)) this.#devices.markLost(deviceId)
    const capture = this.#match(event)
    if (capture) await this.#cancel(capture, LOST_NOTICE[capture.deviceKind])
  }

  // What the dictation says.

  bindSession({ sessionId, deviceId, captureId }: Parameters<PhoneMicrophone['bindSession']>[0]): void {
    const capture = this.#capture?.deviceId === deviceId ? this.#capture : null
    if (capture?.sessionId === sessionId) {
      capture.captureId ??= captureId ?? null
    } else if (capture && !capture.sessionId && (!captureId || captureId === capture.captureId)) {
      capture.sessionId = sessionId
      if (capture.wish === 'stop') this.#soon(capture, () => this.#stop(capture))
    } else {
      const begun = this.#begin({ deviceId, captureId: captureId ?? null, sessionId })
      const early = this.#takeEarly(deviceId, captureId)
      if (early?.kind === 'stop') this.#soon(begun, () => this.handleCaptureStop(early.event))
      if (early?.kind === 'cancel') this.#soon(begun, () => this.handleCaptureCancel(early.event))
    }
  }

  consumeEarlyCancel(deviceId: string): boolean {
    const early = this.#takeEarly(deviceId)
    if (early?.kind !== 'cancel') return false
    const notice = stoppedNotice(early.event, { deviceKind: this.#devices.kindOf(deviceId) })
    if (notice) this.#notify(notice)
    return true
  }

  /** The dictation is being cancelled already. */
  noteSessionCancelled(sessionId?: string): void {
    const capture = this.#capture
    if (capture && capture.sessionId === (sessionId ?? null)) capture.wish = 'cancel'
  }

  reportSessionOutcome(sessionId: string, report: PhonePhaseReport): void {
    if (this.#capture?.sessionId === sessionId) this.#finish(this.#capture, report)
  }

  /** With every snapshot. */
  observeSession(active: DictationSession | null, notice: HudNotice | null): void {
    const capture = this.#capture
    if (!capture?.sessionId) return
    if (active?.sessionId === capture.sessionId) {
      const report = phoneSessionPhase(active.state)
      if (report && isTerminalPhonePhase(report.phase)) this.#finish(capture, report)
      else if (report && report.phase !== capture.lastPhase) this.#send(capture, report)
    } else if (capture.wish === 'cancel') this.#finish(capture, { phase: 'cancelled' })
    else this.#finish(capture, { phase: 'error', code: notice?.kind === 'error' ? 'failed' : 'interrupted' })
  }

  /** The capture that an event speaks of. The running dictation counts too when it records from that device. */
  #match({ deviceId, captureId, sessionId }: CaptureEvent): PhoneCapture | null {
    const capture = this.#capture
    if (capture?.deviceId === deviceId) {
      const fitsSession = !sessionId || !capture.sessionId || sessionId === capture.sessionId
      if (capture.captureId === captureId && fitsSession) return capture
      if (capture.captureId === null && sessionId && sessionId === capture.sessionId) {
        capture.captureId = captureId
        return capture
      }
    }
    const active = this.#sessions.active()
    const isRecordedThere =
      active &&
      phoneDeviceIdFromAudioDevice(active.audioDeviceId) === deviceId &&
      (!sessionId || sessionId === active.sessionId) &&
      (!active.phoneCaptureId || active.phoneCaptureId === captureId)
    return isRecordedThere ? this.#begin({ deviceId, captureId, sessionId: active.sessionId }) : null
  }

  #begin(reference: Pick<PhoneCapture, 'deviceId' | 'captureId' | 'sessionId'>): PhoneCapture {
    // Its device would wait for ever.
    if (this.#capture) this.#finish(this.#capture, { phase: 'error', code: 'session_busy' })
    const deviceKind = this.#devices.kindOf(reference.deviceId)
    const capture: PhoneCapture = {
      ...reference,
      deviceKind,
      isStarting: false,
      wish: 'record',
      lastPhase: null,
    }
    this.#capture = capture
    if (capture.sessionId) this.#devices.setCapturing(capture.deviceId, true)
    return capture
  }

  /** After the start of the dictation has finished its own step. */
  #soon(capture: PhoneCapture, act: () => Promise<void>): void {
    queueMicrotask(() => {
      if (this.#isCurrent(capture)) void act()
    })
  }

  async #stop(capture: PhoneCapture): Promise<void> {
    try {
      await this.#sessions.stop()
    } catch (error) {
      devLog('[nuv][phone-mic] stop failed:', error)
      // The next stop may do better.
      if (capture.wish === 'stop') capture.wish = 'record'
    }
  }

  /** With a notice it isn't the user who gives the dictation up: what was said stays. */
  async #cancel(capture: PhoneCapture, notice: string | null): Promise<void> {
    if (capture.wish === 'cancel') return
    capture.wish = 'cancel'
    // Before that there is nothing to cancel: the start looks at the wish.
    const isUnderWay = capture.sessionId !== null || capture.isStarting
    const cancelling = isUnderWay && this.#sessions.cancel({ keepsWords: notice !== null })
    if (notice) this.#notify(notice)
    try {
      await cancelling
    } catch (error) {
      devLog('[nuv][phone-mic] cancel failed:', error)
    }
  }

  #takeEarly(deviceId: string, captureId?: string) {
    const early = this.#early.get(deviceId)
    this.#early.delete(deviceId)
    if (!early || Date.now() - early.at > EARLY_CAPTURE_EVENT_TTL_MS) return null
    return !captureId || captureId === early.event.captureId ? early : null
  }

  #isCurrent(capture: PhoneCapture): boolean {
    return this.#capture === capture
  }

  #finish(capture: PhoneCapture, report: PhonePhaseReport): void {
    if (!this.#isCurrent(capture) || !isTerminalPhonePhase(report.phase)) return
    this.#capture = null
    this.#devices.setCapturing(capture.deviceId, false)
    this.#send(capture, report)
  }

  #reject(captureId: string, code: string): void {
    this.#devices
      .tell({ captureId, phase: 'error', code })
      .catch(error => devLog('[nuv][phone-mic] reject capture failed:', error))
  }

  #send(capture: PhoneCapture, report: PhonePhaseReport): void {
    if (!capture.captureId) return
    capture.lastPhase = report.phase
    this.#devices
      .tell({ captureId: capture.captureId, ...report })
      .catch(error => devLog(`[nuv][phone-mic] session-state ${report.phase} failed:`, error))
  }
}
