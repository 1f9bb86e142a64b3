// Replaces the back end's speech sessions in the automation mode.
import { setTimeout as delay } from 'node:timers/promises'
import type { BackendError } from '#shared/errors/envelope'
import { configureE2EHarness, getE2EHarnessConfig, isE2EMode } from '../base/automation'

const SIMULATED_FAILURE: BackendError = {
  code: 'create_session_failed',
  message: 'E2E harness simulated create_session failure',
  httpStatus: 503,
}

let nextSession = 1

/**
 * Creates a fake speech session, or returns the failure that the script has asked for, each one once.
 * Resolves to `null` outside the automation mode.
 */
export async function e2eMintAsrSession() {
  if (!isE2EMode) return null
  await delay(getE2EHarnessConfig().createSessionDelayMs)
  const { nextCreateSessionFailure, failStage, sessionExpiresInSeconds } = getE2EHarnessConfig()
  if (nextCreateSessionFailure) {
    configureE2EHarness({ nextCreateSessionFailure: null })
    return { failure: nextCreateSessionFailure }
  }
  if (failStage === 'create_session') {
    configureE2EHarness({ failStage: null })
    return { failure: SIMULATED_FAILURE }
  }
  const number = nextSession++
  return {
    response: {
      session_token: `e2e-session-token-${number}`,
      ws_url: `wss://e2e.invalid/realtime/${number}`,
      expires_in: sessionExpiresInSeconds,
      audio: { codec: 'pcm_s16le', sample_rate: 16_000, channels: 1, frame_ms: 200 },
      limits: { max_session_seconds: 300 },
    },
  }
}
