import { setTimeout as delay } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { AuthorizedRequest } from '../../backend/authorized-client'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { recoverRealtimePolish } from './polish-recovery'

const task = { outputMode: 'structure', profession: 'general' } as const
const text = () => Response.json({ text: 'We meet.' })
const refusal = (status: number, code: string, details?: object) =>
  Response.json({ error: { code, message: '', details } }, { status })

beforeEach(() => {
  installFakeDesktop()
  vi.spyOn(console, 'warn').mockReturnValue()
})

/** A back end that gives these answers one after another and then repeats the last one. */
function backendAnswering(...answers: (() => Response)[]) {
  return { request: vi.fn(async () => (answers.length > 1 ? answers.shift()! : answers[0]!)()) }
}

describe('a polished text that the speech stream did not deliver', () => {
  test.each([
    ['is not there yet', refusal(404, 'asr_transcript_missing')],
    ['is being polished', refusal(409, 'realtime_polish_in_progress', { retry_after_sec: 0.002 })],
    ['meets an outage', refusal(503, 'server_error')],
  ])('is requested again while it %s', async (_, busy) => {
    const backend = backendAnswering(() => busy, text)
    const { signal } = new AbortController()
    const outcome = await recoverRealtimePolish(backend, 'b', task, { signal, pollMs: 1 })
    expect(outcome).toEqual({ kind: 'recovered', text: 'We meet.' })
  })

  test.each([
    [refusal(422, 'content_filtered'), { kind: 'rejected', code: 'content_filtered', httpStatus: 422 }],
    [refusal(404, 'asr_session_not_found'), { kind: 'none' }],
    [refusal(401, 'invalid_token'), { kind: 'none' }],
  ])('is not requested again when waiting cannot help: %#', async (answer, outcome) => {
    const backend = backendAnswering(() => answer)
    const { signal } = new AbortController()
    expect(await recoverRealtimePolish(backend, 'b', task, { signal, pollMs: 1 })).toMatchObject(outcome)
    expect(backend.request).toHaveBeenCalledTimes(1)
  })

  test('is no longer requested after the timeout, or when the dictation is over', async () => {
    const broken = backendAnswering(() => {
      throw new TypeError('fetch failed')
    })
    const { signal } = new AbortController()
    const outcome = await recoverRealtimePolish(broken, 'b', task, { signal, windowMs: 20, pollMs: 2 })
    expect(outcome).toEqual({ kind: 'none' })

    const next = new AbortController()
    const late = backendAnswering(() => {
      next.abort()
      return text()
    })
    const cancelled = await recoverRealtimePolish(late, 'b', task, { signal: next.signal, pollMs: 1 })
    expect(cancelled).toEqual({ kind: 'cancelled' })
    expect(late.request).toHaveBeenCalledTimes(1)
  })

  test('is given up after the timeout even if garbage is collected meanwhile', async () => {
    setFlagsFromString('--expose-gc')
    const tidyMemory = setInterval(runInNewContext('gc'), 10)
    const silent = {
      request: (_: string, { signal }: AuthorizedRequest = {}) => delay(60_000, Response.error(), { signal }),
    }
    const { signal } = new AbortController()
    const outcome = recoverRealtimePolish(silent, 'b', task, { signal, windowMs: 100 })
    expect(await Promise.race([outcome, delay(5_000)])).toEqual({ kind: 'none' })
    clearInterval(tidyMemory)
  })
})
