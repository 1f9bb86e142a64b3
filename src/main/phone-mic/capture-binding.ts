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

/** How long a stop or cancel from a device is kept when it arrives before its dictation. */
const EARLY_CAPTURE_EVENT_TTL_MS = 5000

type CaptureEvent = WireEvents['phone-mic-capture-start']
type CancelEvent = WireEvents['phone-mic-capture-cancel']
type LossEvent = WireEvents['phone-mic-capture-lost']

export interface PhoneCapture {
  readonly deviceId: string
  readonly deviceKind: PhoneMicDeviceKind
  /** Id of the recording on the device; `null` until the runtime program has reported it. */
  captureId: string | null
  /** Id of the dictation, `null` until that exists. */
  sessionId: string | null
  /** True once a dictation is being started for this recording. */
  isStarting: boolean
  /** The latest command for this recording. A lost device counts as a cancel, which nothing can take back. */
  wish: 'record' | 'stop' | 'cancel'
  /** Phase that was last sent to the device. */
  lastPhase: PhonePhaseReport['phase'] | null
}

/** Functions with which phones and watches control dictations. */
export interface PhoneSessions {
  /** Whether a dictation is running or starting. */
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
  /** Sends the device the state of its dictation, to be shown there. */
  tell(state: PhoneMicSessionState): Promise<void>
}

const STOPPED_NOTICE = { phone: '手机已停止录音', watch: '手表已停止录音' }
const LOST_NOTICE = { phone: '手机已断开', watch: '手表已断开' }
const LOSS_REASONS = ['disconnected', 'timeout', 'replaced', 'revoked', 'disabled']

/**
 * Returns the notice for a recording that the device has stopped by itself: a call, for example, sends the
 * phone's application to the background. `null` when the user has cancelled it.
 */
function stoppedNotice(
  { reason }: CancelEvent,
  { deviceKind }: Pick<PhoneCapture, 'deviceKind'>,
): string | null {
  return reason === 'background' || reason === 'hidden' ? STOPPED_NOTICE[deviceKind] : null
}

/**
 * Ties a recording on a phone or watch to its dictation. Both the device and the desktop can start, stop and
 * cancel, and their messages may cross. So there is only one capture at a time, and one that was replaced
 * during an `await` starts and reports nothing any more.
 */
export class CaptureBinding implements Omit<PhoneMicrophone, 'resolveDictationSource' | 'deviceKind'> {
  readonly #sessions: PhoneSessions
  readonly #devices: CaptureDevices
  /** Shows a notice. Takes a Chinese text, which is translated into the user's language. */
  readonly #notify: (message: string) => void
  #capture: PhoneCapture | null = null
  /** Commands to stop or cancel a dictation that came before its start, by the id of the phone or watch. */
  readonly #early = new Map<string, { kind: 'stop' | 'cancel'; event: CancelEvent; at: number }>()

  constructor(sessions: PhoneSessions, devices: CaptureDevices, notify: (message: string) => void) {
    this.#sessions = sessions
    this.#devices = devices
    this.#notify = notify
  }

  // Handlers for what happens on a phone or watch, such as the start of a recording.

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
      // Tell the device that another dictation has begun meanwhile and replaced this one.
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

  // Methods that a dictation calls when a phone or watch records it.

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

  /** Called when the dictation is cancelled anywhere, so that the device can't cancel it again. */
  noteSessionCancelled(sessionId?: string): void {
    const capture = this.#capture
    if (capture && capture.sessionId === (sessionId ?? null)) capture.wish = 'cancel'
  }

  reportSessionOutcome(sessionId: string, report: PhonePhaseReport): void {
    if (this.#capture?.sessionId === sessionId) this.#finish(this.#capture, report)
  }

  /** Tells the device when its dictation reaches another phase or ends. Called with every snapshot. */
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

  /**
   * Finds the capture that an event belongs to. If there is none but the running dictation records from that
   * device, a capture is created for it.
   */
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
    // First end the former recording, whose device would wait forever otherwise.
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

  /** Runs `act` after the current step of the dictation's start, unless the recording is over by then. */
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
      // Forget the failed attempt to stop the dictation, so that the user can try again.
      if (capture.wish === 'stop') capture.wish = 'record'
    }
  }

  /**
   * Cancels the dictation. A `notice` means that the user didn't cancel it themselves: the words are kept.
   */
  async #cancel(capture: PhoneCapture, notice: string | null): Promise<void> {
    if (capture.wish === 'cancel') return
    capture.wish = 'cancel'
    // Without a dictation there is nothing to cancel: `handleCaptureStart` checks `wish` before starting one.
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
