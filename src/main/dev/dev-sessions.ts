// Simulated dictations, with which scripts and the debug window check how the application shows them.
import type { AutomationRequests } from '#shared/dev/automation-requests'
import type { DictationSession } from '#shared/dictation/records'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import { developerSessionId } from '../base/developer-session'
import type { RetryablePolishRecord } from '../base/dictation-records'
import { broadcastSnapshot, cancelSession } from '../base/host'
import { mt } from '../base/language'
import { clearHudNotice, NOTICE_MS, showNotice } from '../base/notices'
import { platformName } from '../base/platform'
import { mainState } from '../base/state'
import type { WarmSessionManager } from '../dictation/warm/manager'

type Request<Key extends keyof AutomationRequests> = Parameters<AutomationRequests[Key]>[0]

const RETRY_SECONDS = 600

/** Simulates a speech stream that has closed during a dictation. The text so far can still be polished. */
export async function injectIdleRecovered({
  overrideSessionId,
  expiresInSec,
  outputMode,
  profession,
  fakeText,
}: Request<'devInjectIdleRecovered'>) {
  await cancelSession()
  const sessionId = overrideSessionId ?? developerSessionId('inject')
  mainState.activeSession = developerSession(sessionId, {
    state: 'idle-recovered',
    targetApp: 'Dev Inject',
    audioDeviceId: 'dev-inject',
  })
  const retry = keepRetry(sessionId, fakeText, { expiresInSec, outputMode, profession })
  mainState.activePartialText = fakeText
  mainState.activePartialRawText = fakeText
  await broadcastSnapshot()
  return retry
}

/** Simulates a dictation whose text couldn't be polished. */
export async function injectPolishError({ fakeText, message }: Request<'devInjectPolishError'>) {
  await cancelSession()
  const retry = keepRetry(developerSessionId('inject'), fakeText)
  showNotice(
    {
      kind: 'error',
      message: `${mt('AI 整理失败')}: ${message}`,
      presentation: 'hud',
      category: 'config',
      severity: 'transient',
    },
    NOTICE_MS.polishErrorOfDeveloper,
  )
  await broadcastSnapshot()
  return retry
}

export async function expireRetry() {
  const { retryablePolish } = mainState
  if (!retryablePolish) return { ok: false, reason: 'no-retry' } as const
  mainState.retryablePolish = { ...retryablePolish, expiresAt: Date.now() - 1_000 }
  await broadcastSnapshot()
  return { ok: true } as const
}

/** Shows a simulated dictation in the HUD until it is cancelled or a real one replaces it. */
export async function setHudState(
  warm: Pick<WarmSessionManager, 'resetWarmSession'>,
  request: Request<'devSetHudState'>,
) {
  await cancelSession()
  warm.resetWarmSession()
  clearHudNotice()
  mainState.retryablePolish = null
  const { state, purpose, action, partialText = null, targetApp } = request
  const sessionId = developerSessionId('hud')
  mainState.activeSession = developerSession(sessionId, {
    state,
    targetApp: targetApp ?? 'Dev Inspector',
    audioDeviceId: 'dev-inspector',
    ...(purpose && { purpose }),
    ...(action && { action }),
  })
  mainState.activePartialText = partialText
  mainState.activePartialRawText = partialText
  await broadcastSnapshot()
  return { ok: true, sessionId } as const
}

function developerSession(
  sessionId: string,
  members: Pick<DictationSession, 'state' | 'targetApp' | 'audioDeviceId'> & Partial<DictationSession>,
): DictationSession {
  return {
    captureBinding: 'bound',
    sessionId,
    startedAt: new Date().toISOString(),
    platform: platformName(),
    mode: 'both',
    trigger: 'click',
    purpose: 'dictation',
    action: 'insert',
    ...members,
  }
}

function keepRetry(
  sessionId: string,
  fallbackText: string,
  {
    expiresInSec,
    outputMode,
    profession,
  }: Pick<Request<'devInjectIdleRecovered'>, 'expiresInSec' | 'outputMode' | 'profession'> = {},
) {
  const expiresAt = Date.now() + (expiresInSec ?? RETRY_SECONDS) * 1_000
  mainState.retryablePolish = {
    sessionId,
    backendSessionId: sessionId,
    outputMode: (outputMode ?? 'correction') as RetryablePolishRecord['outputMode'],
    profession: profession ?? DEFAULT_PROFESSION,
    expiresAt,
    fallbackText,
  }
  return { ok: true, sessionId, expiresAt } as const
}
