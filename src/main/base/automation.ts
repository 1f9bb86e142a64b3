// Settings of the automation mode, in which a script drives the application, and fakes replace the runtime
// program and the back end's speech sessions. The script sets here how the fakes behave, and reads the
// recorded telemetry.
import type { E2EHarnessConfig } from '#shared/dev/automation-requests'

/** True in the automation mode, in which no runtime program starts. */
export const isE2EMode = process.env.NUV_E2E_MODE === '1'

export const E2E_HARNESS_DEFAULTS: Readonly<E2EHarnessConfig> = {
  createSessionDelayMs: 0,
  wsConnectDelayMs: 0,
  startFrameDelayMs: 0,
  runtimeStartDelayMs: 0,
  sessionExpiresInSeconds: 60,
  runtimeReady: true,
  targetApp: 'E2E Harness',
  nextCreateSessionFailure: null,
  failStage: null,
  suppressCapsuleBlur: false,
}

let config: E2EHarnessConfig = { ...E2E_HARNESS_DEFAULTS }
let authEmail: string | null = null
let telemetryEvents: object[] = []

export function resetE2EHarness(): void {
  config = { ...E2E_HARNESS_DEFAULTS }
  authEmail = null
  telemetryEvents = []
}

/**
 * Changes the behaviour of the fakes. Fields that are undefined keep their value; `null` is a value like any
 * other.
 */
export function configureE2EHarness(changes: Partial<E2EHarnessConfig>): E2EHarnessConfig {
  const given = Object.entries(changes).filter(([, value]) => value !== undefined)
  config = { ...config, ...Object.fromEntries(given) }
  return getE2EHarnessConfig()
}

export function getE2EHarnessConfig(): E2EHarnessConfig {
  return { ...config }
}

/**
 * Signs in the user with this e-mail address in the automation mode, without any stored token. With `null`,
 * the stored tokens decide again.
 */
export function setE2EAuthEmail(email: string | null): void {
  authEmail = email
}

export function getE2EAuthEmail(): string | null {
  return authEmail
}

export function recordE2ETelemetryEvent(event: object): void {
  if (isE2EMode) telemetryEvents.push({ ...event })
}

export function listE2ETelemetryEvents(): object[] {
  return telemetryEvents.map(event => ({ ...event }))
}

export function clearE2ETelemetryEvents(): void {
  telemetryEvents = []
}
