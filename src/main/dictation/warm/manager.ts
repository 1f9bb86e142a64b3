// Makes the next dictation's speech session before anybody speaks, so that the start finds everything ready. All
// of it is best effort: without a warm session a dictation makes its own.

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
import { isWarmWsDisabled, type PassEnd, PrewarmPass, type WarmServices } from './prewarm-pass'
import { warmRefreshAt, warmRetryDelay } from './timing'
import { foregroundHoldsAsrSlot, isDictationUnderWay, setWarmState } from './warm-state'

/** After a dictation has taken the warm stream. The end of that stream usually brings the next one sooner. */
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
    this.#channel.leave()
  }

  dropWarmSession(): void {
    this.#channel.pause()
    this.resetWarmSession()
  }

  /** Work that is under way stops at its next step. */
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

  /** Whoever asks during a pass gets that one. By force also a session that is still good is replaced. */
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

  /** By force it begins after the pass that is under way. */
  async triggerWarmRefresh({ force = false } = {}): Promise<void> {
    if (force) await mainState.prewarmInFlight
    await this.prewarmAsrSession({ force })
  }

  async #runPass(): Promise<void> {
    const generation = mainState.warmSessionManagerGeneration
    const isLatest = () => generation === mainState.warmSessionManagerGeneration
    const pass = new PrewarmPass(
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

  // For the start of a dictation.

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

  // After a dictation.

  armWarmRebuildDeadline(sessionId: string): void {
    this.clearWarmRebuildDeadline()
    mainState.warmConsumedSessionId = sessionId
    this.#rebuildTimer = setTimeout(() => {
      // The close of its stream brings the next one.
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

  /** Until then no stream could be opened ahead, only a credential be had. */
  async dictationEnded(): Promise<void> {
    if (foregroundHoldsAsrSlot()) return
    this.clearWarmRebuildDeadline()
    await mainState.prewarmInFlight
    await this.prewarmAsrSession()
  }

  // What the runtime program tells of the channel, and the system of the network.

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

  /** Its streams and its channel are gone with it. */
  runtimeCrashed(): void {
    this.dropWarmSession()
  }
}

function isUsable(warm: PrewarmedAsrSession): boolean {
  return (warm.warmHandleId !== null || isWarmWsDisabled()) && warmRefreshAt(warm) > Date.now()
}
