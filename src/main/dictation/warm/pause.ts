// Pauses the preparation of speech sessions while the user is away. A prepared session occupies a slot at the
// back end and keeps the computer from resting.
import type { Power, Unsubscribe } from '#desktop/contract'
import { mainLog } from '../../base/log'

export const WARM_IDLE_PAUSE_MS = 1_800_000

type PauseReason = 'idle' | 'screen-locked' | 'system-suspended'

interface WarmPauseHooks {
  isManagerRunning(): boolean
  isRuntimeReady(): boolean
  isDictationActive(): boolean
  /** True while a dictation uses the only speech stream that the back end allows. */
  isForegroundHoldingAsrSlot(): boolean
  dropWarm(): void
  /** True if sessions stay prepared however long the user is idle. */
  keepWhileIdle(): boolean
  /**
   * Delay before sessions are prepared again after a pause. With a persistent channel it is random, so that
   * the computers of an office don't all reconnect at the same moment.
   */
  resumeDelayMs(): number
  refillWarm(): void
}

export interface WarmPauseController {
  /** Whether sessions may be prepared now. Also checked while one is being prepared. */
  shouldMaintain(): boolean
  isPaused(): boolean
  managerStarted(wasOff: boolean): void
  managerStopped(): void
  dictationStarted(): void
  noteUserActivity(): void
  installPowerListeners(power: Pick<Power, 'on'>): Unsubscribe
}

export function createWarmPauseController(
  hooks: WarmPauseHooks,
  { idleMs = WARM_IDLE_PAUSE_MS } = {},
): WarmPauseController {
  const reasons = new Set<PauseReason>()
  let idleTimer: NodeJS.Timeout | undefined
  let resumeTimer: NodeJS.Timeout | undefined

  const isPaused = () => reasons.size > 0
  const mayRefill = () => !hooks.isForegroundHoldingAsrSlot() || hooks.keepWhileIdle()

  function stopIdleTimer(): void {
    clearTimeout(idleTimer)
    idleTimer = undefined
  }

  /** Cancels the timer after which speech sessions are prepared again. Returns whether it was running. */
  function stopResumeTimer(): boolean {
    const wasWaiting = resumeTimer !== undefined
    clearTimeout(resumeTimer)
    resumeTimer = undefined
    return wasWaiting
  }

  function armIdle(): void {
    stopIdleTimer()
    if (!hooks.isManagerRunning()) return
    idleTimer = setTimeout(() => {
      idleTimer = undefined
      if (!hooks.isManagerRunning()) return
      if (hooks.isDictationActive() || hooks.keepWhileIdle()) armIdle()
      else pause('idle')
    }, idleMs).unref()
  }

  function pause(reason: PauseReason): void {
    const wasPaused = isPaused()
    reasons.add(reason)
    stopResumeTimer()
    stopIdleTimer()
    if (wasPaused) return
    mainLog(`[nuv] warm session paused: ${reason}`)
    hooks.dropWarm()
  }

  function resume(over: PauseReason[], { refill }: { refill: boolean }): void {
    const wasPaused = isPaused()
    for (const reason of over) reasons.delete(reason)
    if (!hooks.isManagerRunning() || isPaused()) return
    armIdle()
    if (!wasPaused) return
    mainLog(`[nuv] warm session resumed: ${over.join(',')}`)
    if (!refill || !mayRefill()) return
    const delay = hooks.resumeDelayMs()
    if (delay > 0) refillAfter(delay)
    else hooks.refillWarm()
  }

  function refillAfter(delay: number): void {
    resumeTimer = setTimeout(() => {
      resumeTimer = undefined
      refillUnlessPaused()
    }, delay).unref()
  }

  function refillUnlessPaused(): void {
    if (hooks.isManagerRunning() && !isPaused()) hooks.refillWarm()
  }

  return {
    isPaused,
    shouldMaintain: () =>
      hooks.isManagerRunning() && hooks.isRuntimeReady() && !isPaused() && resumeTimer === undefined,

    managerStarted(wasOff) {
      if (wasOff) reasons.delete('idle')
      if (!idleTimer && !isPaused()) armIdle()
    },
    managerStopped() {
      stopResumeTimer()
      stopIdleTimer()
      reasons.delete('idle')
    },

    dictationStarted() {
      if (stopResumeTimer() && hooks.keepWhileIdle()) refillUnlessPaused()
      resume(['idle'], { refill: false })
    },
    noteUserActivity() {
      if (stopResumeTimer() && mayRefill()) refillUnlessPaused()
      resume(['idle'], { refill: true })
    },

    installPowerListeners(power) {
      const undo = [
        power.on('lock-screen', () => pause('screen-locked')),
        power.on('suspend', () => pause('system-suspended')),
        power.on('unlock-screen', () => resume(['screen-locked', 'idle'], { refill: true })),
        power.on('resume', () => resume(['system-suspended', 'idle'], { refill: true })),
      ]
      return () => {
        for (const remove of undo) remove()
      }
    },
  }
}
