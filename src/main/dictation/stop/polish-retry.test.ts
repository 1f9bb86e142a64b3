import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RetryablePolishRecord } from '../../base/dictation-records'
import { mainState } from '../../base/state'
import { sampleDictation, sampleSession } from '../../base/testing/sample-snapshot'
import { FakeDictation } from '../testing/fake-dictation'

let dictation: FakeDictation
const request = vi.fn(async (_path: string, _options: { body?: unknown }) =>
  Response.json({ text: 'We meet.' }),
)
beforeEach(() => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  dictation = new FakeDictation()
  dictation.collaborators.backend = { request: request as never }
  dictation.start()
})
afterEach(async () => {
  await dictation.remove()
  vi.restoreAllMocks()
})

const retry = async () => dictation.feature.requests?.retryRealtimePolish?.(null as never)

const record: RetryablePolishRecord = {
  sessionId: 'interrupted',
  backendSessionId: 'backend-1',
  outputMode: 'structure',
  profession: 'general',
  fallbackText: 'we meet',
  expiresAt: Date.now() + 60_000,
}
const refusal = (status: number, code: string) =>
  Response.json({ error: { code, message: 'raw' } }, { status })

test('the polished text is copied to the clipboard, and a newer dictation goes on', async () => {
  mainState.retryablePolish = record
  mainState.dictation = sampleDictation()
  mainState.activeSession = sampleSession({ sessionId: 'next' })
  expect(await retry()).toMatchObject({ ok: true, text: 'We meet.' })
  expect(await dictation.desktop.clipboard.readText()).toBe('We meet.')
  expect(mainState).toMatchObject({ retryablePolish: null, activeSession: { sessionId: 'next' } })
  expect(mainState.hudNotice?.kind).toBe('success')
})

test('the HUD shows the interrupted dictation until a notice says that the text was copied', async () => {
  const shown: unknown[] = []
  const hud = {
    name: 'hud',
    snapshotSent: () => void shown.push(mainState.activeSession ?? mainState.hudNotice),
  }
  dictation.start({}, [hud])
  mainState.dictation = sampleDictation()
  const { sessionId } = mainState.dictation
  mainState.activeSession = sampleSession({ sessionId, state: 'idle-recovered' })
  mainState.retryablePolish = { ...record, sessionId }
  mainState.hudNotice = null
  await retry()
  expect(mainState.activeSession).toBeNull()
  expect(shown).not.toContain(null)
})

test.each([
  [
    { outputMode: 'translate', targetLanguage: 'ja' },
    { output_mode: 'translate', targetLanguage: 'ja' },
  ],
  [{ outputMode: 'translate' }, { output_mode: 'structure' }],
  [
    { outputMode: 'correction', appContext: null },
    { output_mode: 'structure', app_context: undefined },
  ],
  [
    { outputMode: 'write', selectedText: 'old' },
    { output_mode: 'write', selectedText: 'old', punctuation_mode: 'full' },
  ],
] as const)('a retry uses the output mode of the dictation, if possible: %j', async (members, body) => {
  mainState.retryablePolish = { ...record, ...members }
  await retry()
  expect(request.mock.lastCall?.[1].body).toMatchObject(body)
})

test.each([
  [refusal(401, 'invalid_token'), { reason: 'unauthorized' }, true],
  [refusal(404, 'asr_transcript_missing'), { reason: 'transcript_missing' }, false],
  [refusal(503, 'server_error'), { reason: 'unavailable' }, true],
  [refusal(403, 'asr_session_max_length'), { reason: 'error', code: 'asr_session_max_length' }, false],
  [refusal(422, 'content_filtered'), { reason: 'error', code: 'content_filtered' }, true],
])('after a refusal the user can retry only if that may help: %#', async (answer, expected, stays) => {
  mainState.retryablePolish = record
  request.mockResolvedValueOnce(answer)
  expect(await retry()).toMatchObject({ ok: false, ...expected })
  expect(mainState.retryablePolish).toBe(stays ? record : null)
})

test('a failed polish cannot be retried once its record has expired', async () => {
  mainState.retryablePolish = { ...record, expiresAt: Date.now() }
  expect(await retry()).toEqual({ ok: false, reason: 'expired' })
  expect(mainState.retryablePolish).toBeNull()
  expect(await retry()).toEqual({ ok: false, reason: 'expired' })
  expect(dictation.told).toMatchObject([{ session_id: 'interrupted' }, { session_id: '' }])
})
