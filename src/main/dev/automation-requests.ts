// Requests with which scripts and the debug window control and inspect an unpackaged application.
import type { AutomationRequests, HotkeyDebugState, SessionDebugState } from '#shared/dev/automation-requests'
import type { DictationSession } from '#shared/dictation/records'
import type { AccountCache } from '../account/account-cache'
import type { AuthStore } from '../backend/auth-store'
import { demoModeFailure } from '../backend/results'
import {
  clearE2ETelemetryEvents,
  configureE2EHarness,
  getE2EHarnessConfig,
  listE2ETelemetryEvents,
  setE2EAuthEmail,
} from '../base/automation'
import { isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot, buildAuthState } from '../base/host'
import { mt } from '../base/language'
import { NOTICE_MS, showNotice } from '../base/notices'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import type { WarmSessionManager } from '../dictation/warm/manager'
import type { RuntimeClient } from '../runtime/client'
import type { SupportedVersions } from '../updates'
import { onlyInAutomationMode } from './automation-mode'
import { clearDictationState } from './clear-state'
import { expireRetry, injectIdleRecovered, injectPolishError, setHudState } from './dev-sessions'
import { withLastSnapshot } from './last-snapshot'
import { runtimeEventRequests } from './runtime-event-requests'
import { setWarmSession } from './set-warm-session'

const HOUR_MS = 3_600_000
const PLACEHOLDER_EMAIL = 'e2e@nuvra.test'

export interface AutomationServices {
  runtime: Pick<RuntimeClient, 'emit' | 'listenerCount'>
  warm: Pick<WarmSessionManager, 'resetWarmSession' | 'stopWarmSessionManager' | 'triggerWarmRefresh'>
  versions: Pick<SupportedVersions, 'waitForFirstCheck'>
  signIn: Pick<AuthStore, 'write'>
  accountCache: Pick<AccountCache, 'show'>
  registerHotkeys(): Promise<void>
}

export function automationRequests(
  services: AutomationServices,
): Required<Pick<RequestHandlers, keyof AutomationRequests>> {
  const { runtime, warm, versions, registerHotkeys } = services
  const forScripts = onlyInAutomationMode({
    async devEnsureHotkeyListeners() {
      await registerHotkeys()
      await broadcastSnapshot()
      return withLastSnapshot({ hotkeyState: hotkeyState() })
    },
    async devWaitVersionPolicy() {
      await versions.waitForFirstCheck()
      await broadcastSnapshot()
      return withLastSnapshot({})
    },
    devGetTelemetryEvents: listE2ETelemetryEvents,
    devClearTelemetryEvents() {
      clearE2ETelemetryEvents()
      return { ok: true }
    },
    devSeedAuthState: (_page, request) => signInForScripts(services, request?.email),
  } satisfies RequestHandlers)

  return {
    ...forScripts,
    ...runtimeEventRequests(runtime),
    devSeedAuthState: (page, request) =>
      isDemoModeActive() ? demoModeFailure() : forScripts.devSeedAuthState(page, request),
    async devConfigureE2EStartup(_page, changes) {
      const config = configureE2EHarness(changes)
      await broadcastSnapshot()
      return withLastSnapshot({ config })
    },

    devInjectIdleRecovered: (_page, request) => injectIdleRecovered(request),
    devInjectPolishError: (_page, request) => injectPolishError(request),
    devExpireRetry: expireRetry,
    devClearState: () => clearDictationState(warm),
    devSetHudState: (_page, request) => setHudState(warm, request),
    devShowHudNotice(_page, { durationMs, presentation = 'hud', ...notice }) {
      showNotice({ ...notice, presentation }, durationMs ?? NOTICE_MS.shownByDeveloper)
      return { ok: true }
    },
    async devSetWarmSession(_page, request) {
      await setWarmSession(warm, request)
      return withLastSnapshot({})
    },
    async devForceWarmRefresh() {
      await warm.triggerWarmRefresh({ force: true })
      return withLastSnapshot({ config: getE2EHarnessConfig() })
    },

    devGetLastSessionId: () => ({ sessionId: mainState.lastResult?.sessionId ?? null }),
    devGetRetryablePolish() {
      const { retryablePolish: retry } = mainState
      return retry && { sessionId: retry.sessionId, expiresAt: retry.expiresAt }
    },
    devGetHotkeyState: hotkeyState,
    devGetSessionDebugState: () => sessionDebugState(runtime),
  }
}

/** Signs in with made-up tokens. The back end isn't asked and wouldn't accept them. */
async function signInForScripts(
  { signIn, accountCache }: Pick<AutomationServices, 'signIn' | 'accountCache'>,
  wantedEmail = '',
) {
  const email = wantedEmail.trim() || PLACEHOLDER_EMAIL
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()
  await signIn.write({
    accessToken: 'e2e-access-token',
    refreshToken: 'e2e-refresh-token',
    email,
    accessExpiresAt: inHours(24),
    refreshExpiresAt: inHours(7 * 24),
    pendingVerificationEmail: null,
  })
  accountCache.show(email, {
    email,
    displayName: 'E2E Harness',
    avatarUrl: null,
    emailVerified: true,
    createdAt: inHours(0),
  })
  setE2EAuthEmail(email)
  await broadcastSnapshot()
  return withLastSnapshot({ email })
}

function hotkeyState(): HotkeyDebugState {
  const { unifiedHotkeyListenersAttached, registeredDictationHotkey, hotkeyError } = mainState
  return {
    unifiedHotkeyListenersAttached,
    registeredDictationHotkey,
    hotkeyError: hotkeyError && mt(hotkeyError.source, hotkeyError.vars),
  }
}

async function sessionDebugState(runtime: Pick<RuntimeClient, 'listenerCount'>): Promise<SessionDebugState> {
  const { dictation, dictationKeyHeld } = mainState
  const { warmState, warmPhase, warmExpiresAt, lastWarmError } = mainState
  return withLastSnapshot({
    auth: await buildAuthState(),
    activeSession: summaryOf(mainState.activeSession),
    pendingHudSession: summaryOf(mainState.pendingHudSession),
    queuedPendingStopTrigger: dictation?.queuedStop ?? null,
    hasStartSessionPromise: Boolean(dictation?.starting),
    stopping: dictation?.phase === 'stopping' || dictation?.phase === 'cancelling',
    dictationKeyHeld,
    warmState,
    warmPhase,
    warmExpiresAt,
    lastWarmError,
    hasPrewarmInFlight: mainState.prewarmInFlight !== null,
    asrReadyEvents: [],
    asrReadyListenerCount: runtime.listenerCount('asr-ready'),
    startupTelemetrySize: dictation && !dictation.startup.telemetryFinalized ? 1 : 0,
  })
}

function summaryOf(session: DictationSession | null) {
  if (!session) return null
  const { sessionId, state, purpose, targetApp } = session
  return { sessionId, state, purpose, targetApp }
}
