/*
 * Runs the request handlers for the model settings against a local model server and a real
 * settings store in a temporary folder. Before each test the store gets a key, an address and a
 * model, and the test then sets the server's reply or takes a setting away. The timeout and the
 * unreachable server are tested on the probe itself.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Page } from '#desktop/contract'
import type { AgentModelProbeResult } from '#shared/agent/model'
import { startModelServer } from '../../../../test/support/model-server'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { AgentModelConfigStore } from './model-config-store'
import { probeByokModel } from './model-probe'
import { agentModelRequests } from './requests'

const KEY = 'sk-0123456789abcdef'
/**
 * The handlers ignore the page that they are called with, so null will do.
 */
const page = null as unknown as Page

let server: Awaited<ReturnType<typeof startModelServer>>
let folder: string
let config: AgentModelConfigStore
/**
 * No hook here resets this mock, so the exact call count below needs the other tests to stay away
 * from it.
 */
const testSearchKey = vi.fn(async () => ({ ok: true as const, latencyMs: 1, resultCount: 1 }))

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'model-requests-'))
  server = await startModelServer()
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})
// The settings file is shared by the tests, and some of them clear the model or the key, so these
// are set again each time. A stored search key isn't removed.
beforeEach(async () => {
  config = new AgentModelConfigStore(path.join(folder, 'config.json'), installFakeDesktop().vault)
  await config.setSecret('model', KEY)
  await config.update({ baseUrl: server.url, model: 'large' })
})

/**
 * Creates the handlers at each call, since config is replaced before every test.
 */
const requests = () => agentModelRequests({ config, fetch, testSearchKey })
const testModel = async () => requests().agentModelTest!(page) as Promise<AgentModelProbeResult>

test.each([
  ['calls the tool', { toolCalls: [{ name: 'nuv_ping', arguments: {} }] }, { ok: true, toolCalls: true }],
  ['only talks', { text: 'Pong' }, { ok: true, toolCalls: false }],
  [
    'refuses the key and repeats it',
    { status: 401, body: `{"error":{"message":"Wrong key ${KEY}"}}` },
    { ok: false, reason: 'unauthorized', status: 401, detail: 'Wrong key [redacted]' },
  ],
  [
    'tells an error as if all were well',
    { body: '{"error":{"message":"The model does not exist"}}' },
    { ok: false, reason: 'model_not_found', status: 200, detail: 'The model does not exist' },
  ],
  ['is a web page', { body: '<html>' }, { ok: false, reason: 'invalid_response', detail: '<html>' }],
  ['says nothing', { body: '{"choices":[]}' }, { ok: false, reason: 'invalid_response' }],
])('the connection test reports a model that %s', async (_, given, result) => {
  // A reply without a status counts as a success. The error in such a reply is classified as if it
  // came with 400, yet the result keeps the 200 that was received.
  server.reply = () => given
  expect(await testModel()).toMatchObject(result)
  // The server has to get the full key, even where the result shows it as [redacted].
  expect(server.requests.at(-1)).toMatchObject({
    headers: { authorization: `Bearer ${KEY}` },
    model: 'large',
    tool_choice: 'auto',
  })
})

test('the connection test reports a timeout and an unreachable server', async () => {
  server.reply = () => ({ hangs: true })
  // Calls the probe directly, because the handler passes no timeout and the test would have to
  // wait for the default of 30 seconds.
  const probe = { baseUrl: server.url, apiKey: KEY, model: 'large', fetchImpl: fetch }
  expect(await probeByokModel({ ...probe, timeoutMs: 50 })).toMatchObject({ ok: false, reason: 'timeout' })
  // Here fetch rejects without any response, so the failure carries no HTTP status.
  const nobody = await probeByokModel({ ...probe, baseUrl: 'http://127.0.0.1:1' })
  expect(nobody).toMatchObject({ ok: false, reason: 'network' })
})

test('the connection tests report a missing model or key before they send anything', async () => {
  await config.update({ model: '' })
  expect(await testModel()).toEqual({ ok: false, reason: 'missing_model' })
  // Now both the key and the model are missing. The handler looks for the key first, so that is
  // what it reports.
  await config.setSecret('model', null)
  expect(await testModel()).toEqual({ ok: false, reason: 'missing_key' })

  const testSearch = () => requests().agentSearchTest!(page, { provider: 'exa' })
  expect(await testSearch()).toEqual({ ok: false, reason: 'missing_key' })
  await config.setSecret('exa', KEY)
  expect(await testSearch()).toMatchObject({ ok: true })
  expect(testSearchKey).toHaveBeenCalledExactlyOnceWith({ provider: 'exa', apiKey: KEY })
})

test('unknown settings and blank keys are rejected', async () => {
  // The cast gets the unknown field past the compiler, so it is left to the schema to reject it
  // when the request arrives.
  await expect(requests().agentModelConfigUpdate!(page, { key: KEY } as never)).rejects.toThrow('key')
  await expect(requests().agentModelConfigSetSecret!(page, { slot: 'exa', key: ' ' })).rejects.toThrow()
})
