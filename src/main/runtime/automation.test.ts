import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { configureE2EHarness, getE2EHarnessConfig, resetE2EHarness } from '../base/automation'
import { AutomationProgram } from './automation-program'
import { e2eMintAsrSession } from './automation-speech-session'
import { RuntimeClient } from './client'

vi.hoisted(() => vi.stubEnv('NUV_E2E_MODE', '1'))
afterAll(() => void vi.unstubAllEnvs())
beforeEach(resetE2EHarness)

const capture = { mode: 'both', audioDeviceId: 'default' } as const

test('a dictation runs without the runtime program, but no text can be inserted', async () => {
  const runtime = new RuntimeClient(events => new AutomationProgram(events))
  const ready = new Promise(resolve => runtime.on('ready', resolve))
  const closed = vi.fn()
  runtime.on('ws-close', closed)
  await runtime.start()
  expect(await ready).toMatchObject({ healthy: true, version: 'e2e-harness' })

  configureE2EHarness({ failStage: 'runtime', targetApp: 'Editor' })
  await expect(runtime.startSession(capture)).rejects.toThrow('simulated runtime startSession failure')
  const { sessionId, targetApp, state } = await runtime.startSession(capture)
  expect([sessionId, targetApp, state]).toEqual(['e2e-runtime-session-1', 'Editor', 'recording'])
  expect(await runtime.releaseCapture(sessionId)).toEqual({ captureStopped: true })
  expect(await runtime.stopSession(sessionId, {})).toMatchObject({ sessionId, finalText: '' })
  const text = { text: 'x', focusSnapshot: '', sessionId }
  await expect(runtime.insertText(text)).rejects.toThrow()
  await runtime.cancelSession(sessionId)
  expect(closed).toHaveBeenCalledWith({ sessionId, code: 1000, reason: '' })

  configureE2EHarness({ runtimeReady: false, targetApp: undefined })
  expect(getE2EHarnessConfig().targetApp).toBe('Editor')
  expect((await runtime.snapshot()).runtime.healthy).toBe(false)
  await expect(runtime.startSession(capture)).rejects.toThrow('E2E runtime harness is not ready')
})

test('a speech session fails once for each failure that the script has asked for', async () => {
  const failure = { code: 'quota_exceeded', message: 'Enough', httpStatus: 402 }
  configureE2EHarness({ failStage: 'create_session', nextCreateSessionFailure: failure })
  expect(await e2eMintAsrSession()).toEqual({ failure })
  expect(await e2eMintAsrSession()).toMatchObject({ failure: { code: 'create_session_failed' } })
  expect(await e2eMintAsrSession()).toMatchObject({ response: { expires_in: 60 } })
})
