import { once } from 'node:events'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { PASSWORD, startTestBackend } from '../../../../platform/backend/testing/test-user'
import { speakInTones } from '../../../../platform/speech/tones'
import { TestInstallation } from '../../account/testing/test-installation'
import { type PolishTask, polishText, requestRealtimePolishWithRetry, streamPolish } from './polish'

const request = { text: 'um we meet at three', outputMode: 'structure', profession: 'general' }
const task: PolishTask = { outputMode: 'structure', profession: 'general' }
const polished = 'We meet at three.'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  backend = await startTestBackend()
  here = await TestInstallation.create(backend)
  await here.ask('authRegister', { email: 'ann@example.com', password: PASSWORD })
})
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => backend.reset())
afterAll(async () => {
  await here.remove()
  await backend.close()
})

test('a polished text arrives in one response or as a growing stream', async () => {
  const { client } = here.account
  expect(await polishText(client, request)).toBe(polished)
  const partials: string[] = []
  expect(await streamPolish(client, request, { onPartial: text => partials.push(text) })).toBe(polished)
  expect(partials.length).toBeGreaterThan(1)
  expect(partials.at(-1)).toBe(polished)
})

test('a refused polish request keeps the error code and HTTP status', async () => {
  await backend.set({ polishFailure: { status: 502, code: 'upstream_error', message: 'No.' } })
  const refusal = { name: 'BackendPolishError', code: 'upstream_error', httpStatus: 502 }
  await expect(polishText(here.account.client, request)).rejects.toMatchObject(refusal)
  await expect(streamPolish(here.account.client, request)).rejects.toMatchObject(refusal)
})

describe('polishing a recognised dictation again', () => {
  const path = '/v1/realtime'
  const inProgress = {
    path,
    status: 409,
    code: 'realtime_polish_in_progress',
    details: { retry_after_sec: 0.01 },
  }

  test('waits and retries while the back end is still polishing it', async () => {
    const id = await dictate('uh we meet at three')
    await backend.fail(inProgress)
    expect(await requestRealtimePolishWithRetry(here.account.client, id, task)).toMatchObject({
      text: polished,
      outputMode: 'structure',
    })
  })

  test.each([
    ['two waits', { times: 2 }, false],
    ['a new token and a wait', { times: 1 }, true],
  ])('sends no third request: %s', async (_, fault, isExpired) => {
    const id = await dictate('uh we meet at three')
    if (isExpired) await backend.fail({ path, status: 401, code: 'invalid_token' })
    await backend.fail({ ...inProgress, ...fault })
    await expect(requestRealtimePolishWithRetry(here.account.client, id, task)).rejects.toMatchObject({
      code: 'realtime_polish_in_progress',
    })
  })

  async function dictate(words: string): Promise<string> {
    const session = await (
      await here.account.client.request('/v1/realtime/session', { method: 'POST' })
    ).json()
    const headers = { authorization: `Bearer ${session.session_token}` }
    const socket = new WebSocket(session.ws_url, { headers })
    await once(socket, 'open')
    const closed = once(socket, 'close')
    const start = { type: 'start', language: 'auto', sampleRate: 16_000, channels: 1, frameMs: 200 }
    socket.send(JSON.stringify(start))
    socket.send(speakInTones(words))
    socket.send(JSON.stringify({ type: 'stop', outputMode: 'structure', skipPolish: true }))
    await closed
    const [, claims] = session.session_token.split('.')
    return JSON.parse(Buffer.from(claims, 'base64url').toString()).session_id
  }
})

describe('a streamed polish', () => {
  /** A back end that sends this stream one byte at a time. */
  const answer = (stream: string) => {
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        for (const byte of Buffer.from(stream)) controller.enqueue(Uint8Array.of(byte))
        controller.close()
      },
    })
    return { request: async () => new Response(body) }
  }

  test('is read from single bytes, and other lines in the stream are skipped', async () => {
    const stream =
      ': hello\r\nevent: x\r\ndata:\r\ndata: {no\r\ndata:{"type":"delta","text":"开会"}\r\n\r\ndata: {"type":"done"}\n'
    expect(await streamPolish(answer(stream), request)).toBe('开会')
  })

  test('is rejected when it ends before the text is complete', async () => {
    const torn = answer('data: {"type":"delta","text":"We"}\n\n')
    await expect(streamPolish(torn, request)).rejects.toMatchObject({ code: 'polish_stream_incomplete' })
  })
})
