// Prepares a speech session in advance, so that the next dictation starts at once. If this fails, the
// dictation requests a session itself.

import type { WireEvents } from '#shared/runtime/events'
import type { UserSettings } from '#shared/settings/schema'
import { isDemoModeActive } from '../../base/demo-state'
import type { PrewarmedAsrSession } from '../../base/dictation-records'
import { runningSession } from '../../base/running-session'
import { mainState } from '../../base/state'
import type { RealtimeAsrSession } from '../backend/realtime-session'
import type { WarmSessions } from '../collaborators'
import { SpeechChannel } from './channel'
import { claimPrewarmedSession, resolveWarmAudioDevice } from './claim'
import { saysEmailUnverified } from './email-unverified'
import { createWarmPauseController } from './pause'
import { isWarmWsDisabled, type PassEnd, SessionPreparation, type WarmServices } from './prewarm-pass'
import { warmRefreshAt, warmRetryDelay } from './timing'
import { foregroundHoldsAsrSlot, isDictationUnderWay, setWarmState } from './warm-state'

/**
 * Time after which another speech stream is opened, if the dictation that took the prepared one is already
 * over. Usually the end of the dictation's stream has triggered that earlier.
 */
const WARM_REBUILD_DEADLINE_MS = 2_000
const WARM_RESUME_JITTER_MS = 2_000

export class WarmSessionManager implements WarmSessions {
  readonly #services: WarmServices
  readonly #channel: SpeechChannel
  #refreshTimer: NodeJS.Timeout | undefined
  #rebuildTimer: NodeJS.Timeout | undefined

  readonly pause = createWarmPauseController({
    isManagerRunning: () => mainState.warmSessionManagerRunning,
    isRuntimeReady: () => this.#services.runtime.isReady,
    isDictationActive: () => runningSession() !== null,
    isForegroundHoldingAsrSlot: foregroundHoldsAsrSlot,
    dropWarm: () => this.dropWarmSession(),
    keepWhileIdle: () => this.#channel.isOffered,
    resumeDelayMs: () => (this.#channel.isOffered ? Math.random() * WARM_RESUME_JITTER_MS : 0),
    refillWarm: () => void this.prewarmAsrSession(),
  })

  constructor(services: WarmServices) {
    this.#services = services
    this.#channel = new SpeechChannel({
      runtime: services.runtime,
      createAsrSession: services.createAsrSession,
      shouldMaintain: () => this.pause.shouldMaintain(),
      resetWarmSession: () => this.resetWarmSession(),
      prewarmAsrSession: () => this.prewarmAsrSession(),
      refillWarmSession: () => this.dictationEnded(),
    })
  }

  startWarmSessionManager(): void {
    if (isDemoModeActive()) return
    const wasOff = !mainState.warmSessionManagerRunning
    mainState.warmSessionManagerRunning = true
    this.pause.managerStarted(wasOff)
    void this.prewarmAsrSession()
  }

  stopWarmSessionManager(): void {
    mainState.warmSessionManagerRunning = false
    this.pause.managerStopped()
    this.dropWarmSession()
    this.#channel.disable()
  }

  dropWarmSession(): void {
    this.#channel.pause()
    this.resetWarmSession()
  }

  /** Discards the prepared session. A preparation that is still running stops at its next step. */
  resetWarmSession(): void {
    const { prewarmedAsrSession: dropped } = mainState
    this.#stopRefreshTimer()
    this.clearWarmRebuildDeadline()
    mainState.warmSessionManagerGeneration += 1
    mainState.prewarmInFlight = null
    mainState.warmWsPreconnectInFlight = null
    mainState.prewarmedAsrSession = null
    mainState.warmRetryAttempt = 0
    setWarmState('empty', { error: null, phase: null })
    if (dropped?.warmHandleId) void this.#services.runtime.warmDropWs(dropped.warmHandleId)
  }

  /** Prepares a speech session, or waits for a running preparation. `force` replaces even a usable one. */
  async prewarmAsrSession({ force = false } = {}): Promise<void> {
    if (isDemoModeActive()) return
    const { prewarmedAsrSession: warm, prewarmInFlight } = mainState
    if (!this.pause.shouldMaintain()) {
      setWarmState(warm ? 'stale' : 'empty', { phase: warm?.phase ?? null })
      return
    }
    if (this.#channel.kind === 'channel') return
    if (prewarmInFlight) return prewarmInFlight
    if (!force && warm && isUsable(warm)) {
      setWarmState('ready', { error: null, phase: warm.phase })
      this.#scheduleWarmRefresh(warmRefreshAt(warm) - Date.now())
      return
    }
    mainState.prewarmInFlight = this.#runPass()
    await mainState.prewarmInFlight
  }

  /** Prepares a speech session. `force` waits for a running preparation first, then replaces its session. */
  async triggerWarmRefresh({ force = false } = {}): Promise<void> {
    if (force) await mainState.prewarmInFlight
    await this.prewarmAsrSession({ force })
  }

  async #runPass(): Promise<void> {
    const generation = mainState.warmSessionManagerGeneration
    const isLatest = () => generation === mainState.warmSessionManagerGeneration
    const pass = new SessionPreparation(
      this.#services,
      this.#channel,
      () => isLatest() && this.pause.shouldMaintain(),
    )
    const end = await pass.run()
    if (!isLatest()) return
    mainState.prewarmInFlight = null
    this.#scheduleNextPass(end)
  }

  #scheduleNextPass(end: PassEnd): void {
    if (end === 'busy' || end === 'failed') {
      mainState.warmRetryAttempt += 1
      this.#scheduleWarmRefresh(warmRetryDelay(mainState.warmRetryAttempt, end === 'busy'))
    } else if (end === 'ready') {
      mainState.warmRetryAttempt = 0
      const { prewarmedAsrSession: warm } = mainState
      if (warm) this.#scheduleWarmRefresh(warmRefreshAt(warm) - Date.now())
    } else {
      this.#stopRefreshTimer()
    }
  }

  #scheduleWarmRefresh(delay: number): void {
    this.#stopRefreshTimer()
    if (!mainState.warmSessionManagerRunning || this.pause.isPaused()) return
    this.#refreshTimer = setTimeout(
      () => {
        if (!foregroundHoldsAsrSlot()) void this.triggerWarmRefresh({ force: true })
      },
      Math.max(0, delay),
    ).unref()
  }

  #stopRefreshTimer(): void {
    clearTimeout(this.#refreshTimer)
  }

  // Methods that are called at the start of a dictation.

  dictationStarted(): void {
    this.pause.dictationStarted()
  }

  resolveWarmAudioDevice(settings: UserSettings): Promise<string> {
    return resolveWarmAudioDevice(this.#services.runtime, settings)
  }

  async awaitWarmPreconnect(): Promise<void> {
    if (!mainState.warmWsPreconnectInFlight) return
    this.#stopRefreshTimer()
    await mainState.warmWsPreconnectInFlight
  }

  claimPrewarmedSession(
    scope: Parameters<WarmSessions['claimPrewarmedSession']>[0],
  ): PrewarmedAsrSession | null {
    this.#stopRefreshTimer()
    return claimPrewarmedSession(this.#services, scope)
  }

  channelSession(userId: string): RealtimeAsrSession | null {
    return this.#channel.sessionFor(userId)
  }

  renewChannelSession(session: RealtimeAsrSession, userId: string): void {
    this.#channel.renew(session, userId)
  }

  // Methods that are called when a dictation has taken the prepared session, or has ended.

  armWarmRebuildDeadline(sessionId: string): void {
    this.clearWarmRebuildDeadline()
    mainState.warmConsumedSessionId = sessionId
    this.#rebuildTimer = setTimeout(() => {
      // Open no other stream while the dictation is still running: the end of its own stream will do that.
      if (isDictationUnderWay()) return
      mainState.warmConsumedSessionId = null
      void this.triggerWarmRefresh()
    }, WARM_REBUILD_DEADLINE_MS).unref()
  }

  clearWarmRebuildDeadline(): void {
    clearTimeout(this.#rebuildTimer)
    mainState.warmConsumedSessionId = null
  }

  rewarmAfterSocketClose(sessionId: string, close: { code: number; reason: string }): void {
    if (mainState.warmConsumedSessionId === sessionId) this.clearWarmRebuildDeadline()
    if (!saysEmailUnverified(close)) void this.triggerWarmRefresh()
  }

  /** Prepares a session with an open stream. During the dictation, only a token could be requested. */
  async dictationEnded(): Promise<void> {
    if (foregroundHoldsAsrSlot()) return
    this.clearWarmRebuildDeadline()
    await mainState.prewarmInFlight
    await this.prewarmAsrSession()
  }

  // Events of the persistent channel, the network and the runtime program.

  channelReady(): void {
    this.#channel.ready()
  }

  channelUnavailable(): void {
    this.#channel.unavailable()
  }

  channelRejected(rejection: WireEvents['channel-rejected']): void {
    void this.#channel.rejected(rejection)
  }

  reconnectAsrChannelIfUp(): void {
    this.#channel.reconnectIfUp()
  }

  /** Forgets the prepared session and the persistent channel, which have ended with the runtime program. */
  runtimeCrashed(): void {
    this.dropWarmSession()
  }
}

function isUsable(warm: PrewarmedAsrSession): boolean {
  return (warm.warmHandleId !== null || isWarmWsDisabled()) && warmRefreshAt(warm) > Date.now()
}
