import { setTimeout as delay } from 'node:timers/promises'
import type { DictationSession, InsertTargetState, TranscriptionResult } from '#shared/dictation/records'
import type { CaptureRequest } from '#shared/runtime/requests'
import type { AudioDevice, PermissionReport, RuntimeStatus } from '#shared/snapshot/records'
import { configureE2EHarness, getE2EHarnessConfig } from '../base/automation'
import { platformName } from '../base/platform'
import type { RuntimeEvents } from './events'
import type { RuntimeAnswer, RuntimeCommand, RuntimeProgram } from './program'

const PERMISSIONS: PermissionReport = { microphone: 'granted', accessibility: 'granted', notes: [] }
const DEVICES: AudioDevice[] = [{ id: 'default', name: 'E2E Default Input', isDefault: true }]

let nextSession = 1

/**
 * Replaces the runtime program in the automation mode. It starts no process. Commands that it doesn't know
 * fail, unless they are about a session.
 */
export class AutomationProgram implements RuntimeProgram {
  readonly executable = process.execPath
  readonly #events: RuntimeEvents
  #isRunning = false

  constructor(events: RuntimeEvents) {
    this.#events = events
  }

  get isReady(): boolean {
    return this.#isRunning
  }

  status(): RuntimeStatus {
    return {
      healthy: getE2EHarnessConfig().runtimeReady,
      port: -1,
      mode: 'dev',
      version: 'e2e-harness',
      message: 'E2E runtime harness',
    }
  }

  async start(): Promise<void> {
    if (this.#isRunning) return
    this.#isRunning = true
    setImmediate(() => this.#events.emit('ready', this.status()))
  }

  async shutdown(): Promise<void> {
    this.#isRunning = false
  }

  forceKillSync(): void {
    this.#isRunning = false
  }

  async send({ path, body }: RuntimeCommand): Promise<RuntimeAnswer> {
    return { status: 200, body: JSON.stringify(await this.#answer(path, body)) }
  }

  #answer(path: string, body: object | undefined): unknown {
    const [, encodedId, command] = /^\/sessions\/([^/]+)\/(.+)$/.exec(path) ?? []
    if (encodedId && command) return this.#answerSession(decodeURIComponent(encodedId), command)
    switch (path) {
      case '/permissions':
      case '/permissions/request':
        return PERMISSIONS
      case '/devices':
        return DEVICES
      case '/targets/active':
      case '/targets/outside':
        return activeTarget()
      case '/sessions/start':
        return e2eStartRuntimeSession(body as CaptureRequest)
      case '/hotkeys/register':
        return { ok: true, ...body }
      case '/hotkeys/unregister':
        return { ok: true, removed: true }
      case '/system-audio/mute':
        return { result: 'unsupported', reason: 'e2e harness' }
      case '/system-audio/restore':
        return { result: 'device_missing' }
      case '/phone-mic/config':
      case '/phone-mic/status':
        return { listening: false }
      case '/hotkeys/announce':
      case '/hotkeys/clear':
      case '/silent-mode/set':
      case '/phone-mic/pairing/cancel':
      case '/phone-mic/session-state':
        return {}
      default:
        throw new Error(`The automation mode has no answer to ${path}`)
    }
  }

  #answerSession(sessionId: string, command: string): unknown {
    if (command === 'stop') return emptyResult(sessionId)
    if (command === 'levels') return { levels: new Array(16).fill(0), peak: 0 }
    if (command === 'cancel') this.#events.emit('ws-close', { sessionId, code: 1000, reason: '' })
    return { ok: true }
  }
}

function activeTarget(): InsertTargetState {
  return {
    bundleId: 'example.nuvra.e2e-target',
    processName: getE2EHarnessConfig().targetApp,
    isEditable: true,
    isSecureField: false,
    selectionSupported: true,
    focusToken: 'focus-e2e',
  }
}

async function e2eStartRuntimeSession(request: CaptureRequest): Promise<Partial<DictationSession>> {
  const config = getE2EHarnessConfig()
  if (!config.runtimeReady) throw new Error('E2E runtime harness is not ready')
  await delay(config.runtimeStartDelayMs + config.wsConnectDelayMs + config.startFrameDelayMs)
  if (getE2EHarnessConfig().failStage === 'runtime') {
    configureE2EHarness({ failStage: null })
    throw new Error('E2E harness simulated runtime startSession failure')
  }
  return {
    sessionId: `e2e-runtime-session-${nextSession++}`,
    startedAt: new Date().toISOString(),
    platform: platformName(),
    targetApp: config.targetApp,
    audioDeviceId: request.audioDeviceId,
    mode: request.mode,
    trigger: 'click',
    state: 'recording',
    purpose: 'dictation',
    action: 'insert',
  }
}

function emptyResult(sessionId: string): TranscriptionResult {
  return {
    sessionId,
    rawText: '',
    finalText: '',
    language: 'zh',
    latencyMs: 0,
    engine: 'e2e-harness',
    segments: [],
    confidence: 1,
    focusSnapshot: `focus-${sessionId}`,
    audioActivityDetected: false,
  }
}
