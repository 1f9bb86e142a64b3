// Telemetry of this installation, with one flat record for each event. Nothing leaves the computer: the
// records are only for automation scripts and for the console of development builds.
import { randomUUID } from 'node:crypto'
import os from 'node:os'
import type { Application } from '#desktop/contract'
import { isE2EMode, recordE2ETelemetryEvent } from '../base/automation'
import type { StartupTelemetryRecord } from '../base/dictation-records'
import type { Feature } from '../base/feature'
import type { SettingsStore } from '../settings/settings-store'
import { type CapsuleTransitionRecord, capsuleFields } from './capsule-fields'
import { startupFields } from './startup-fields'

export interface TelemetryRecord {
  event: string
  [field: string]: unknown
}

type RetryReason = 'ok' | 'expired' | 'unauthorized' | 'transcript_missing' | 'unavailable' | 'error'

export interface WarmSessionConsumption {
  hit: boolean
  missReason?: 'empty' | 'manager_off' | 'ready_too_old' | 'ttl_too_close' | 'scope_mismatch'
  ttlMsRemaining?: number
  warmWsHit?: boolean
  warmServerReadyHit?: boolean
  warmMiss?: boolean
  warmReadyAgeMs?: number | null
}

export class Telemetry {
  installId = ''
  isNewInstall = false
  readonly #settings: Pick<SettingsStore, 'read' | 'update'>
  readonly #app: Pick<Application, 'version' | 'isPackaged' | 'locale'>

  constructor(
    settings: Pick<SettingsStore, 'read' | 'update'>,
    app: Pick<Application, 'version' | 'isPackaged' | 'locale'>,
  ) {
    this.#settings = settings
    this.#app = app
  }

  async initialize(): Promise<void> {
    this.installId = (await this.#settings.read()).installId
    if (this.installId) return
    await this.#settings.update(current => {
      this.isNewInstall = !current.installId
      this.installId = current.installId || randomUUID()
      return this.isNewInstall ? { ...current, installId: this.installId } : null
    })
    if (this.isNewInstall) this.trackInstall()
  }

  trackInstall(): void {
    this.#track('install', this.#systemFields())
  }

  trackAppOpen(): void {
    this.#track('app_open', this.#systemFields())
  }

  trackSessionComplete(end: {
    durationMs: number
    engine: string
    hadCorrection: boolean
    state: string
  }): void {
    const { durationMs, engine, hadCorrection, state } = end
    this.#track('session_complete', {
      duration_ms: durationMs,
      engine,
      had_correction: hadCorrection,
      state,
    })
  }

  trackWsClose({ code, reason = '', sessionId = '' }: { code: number; reason?: string; sessionId?: string }) {
    this.#track('ws_close', { code, reason, session_id: sessionId, alert: code === 4408 })
  }

  trackPolishDone(polish: {
    sessionId: string
    promptVersion: unknown
    stopToFirstDeltaMs?: number
    stopToDoneMs?: number
    model: string
    outputMode: string
  }): void {
    this.#track('polish_done', {
      session_id: polish.sessionId,
      prompt_version: polish.promptVersion,
      stop_to_first_delta_ms: polish.stopToFirstDeltaMs,
      stop_to_done_ms: polish.stopToDoneMs,
      model: polish.model,
      output_mode: polish.outputMode,
      cache_hit: polish.promptVersion === 0,
    })
  }

  trackPolishError({ sessionId, message }: { sessionId: string; message: string }): void {
    this.#track('polish_error', { session_id: sessionId, message })
  }

  trackRetryClick(retry: { sessionId: string; reason: RetryReason; elapsedMs?: number }): void {
    const { sessionId, reason, elapsedMs = null } = retry
    this.#track('retry_click', { session_id: sessionId, reason, elapsed_ms: elapsedMs })
  }

  trackSessionStartup(record: StartupTelemetryRecord): void {
    this.#track('session_startup', startupFields(record))
  }

  trackWarmSessionConsume(claim: WarmSessionConsumption): void {
    this.#track('warm_session_consume', {
      hit: claim.hit,
      miss_reason: claim.missReason ?? null,
      ttl_ms_remaining: claim.ttlMsRemaining,
      warm_ws_hit: claim.warmWsHit ?? false,
      warm_server_ready_hit: claim.warmServerReadyHit ?? false,
      warm_miss: claim.warmMiss ?? !claim.hit,
      warm_ready_age_ms: claim.warmReadyAgeMs ?? null,
    })
  }

  trackWarmSessionRebuild(build: {
    startedAt: number
    endedAt: number
    latencyMs: number
    success: boolean
    errorCode?: string | null
    attemptNumber: number
    wsPreconnectEnabled: boolean
    wsPreconnectOk: boolean
  }): void {
    this.#track('warm_session_rebuild', {
      started_at: build.startedAt,
      ended_at: build.endedAt,
      latency_ms: build.latencyMs,
      success: build.success,
      error_code: build.errorCode,
      attempt_number: build.attemptNumber,
      ws_preconnect_enabled: build.wsPreconnectEnabled,
      ws_preconnect_ok: build.wsPreconnectOk,
    })
  }

  trackCapsuleTransition(record: CapsuleTransitionRecord): void {
    this.#track('capsule_transition', capsuleFields(record))
  }

  send(record: TelemetryRecord): void {
    if (isE2EMode) recordE2ETelemetryEvent(record)
    if (!this.#app.isPackaged) console.info('[nuv] telemetry:', record.event, record)
  }

  #track(event: string, fields: object): void {
    this.send({
      event,
      install_id: this.installId,
      app_version: this.#app.version,
      platform: process.platform,
      ...fields,
      timestamp: new Date().toISOString(),
    })
  }

  #systemFields() {
    return {
      os_version: os.release(),
      arch: process.arch,
      language: this.#app.locale(),
      timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    }
  }
}

export function telemetryFeature(telemetry: Telemetry): Feature {
  return {
    name: 'telemetry',
    async beforeWindows() {
      await telemetry.initialize()
      telemetry.trackAppOpen()
    },
  }
}
