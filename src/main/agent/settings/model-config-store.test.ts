import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { DEFAULT_BYOK_BASE_URL } from '#shared/settings/vocabulary'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { normalizeBaseUrl } from './base-url'
import { AgentModelConfigStore, SEARCH_UNAVAILABLE_MESSAGE } from './model-config-store'
import { maskSecret } from './sealed-secret'

let file: string
let store: AgentModelConfigStore
let canSeal: boolean
const vault = { ...installFakeDesktop().vault, isAvailable: () => canSeal }
beforeEach(async () => {
  canSeal = true
  file = path.join(await mkdtemp(path.join(tmpdir(), 'model-config-')), 'agent-model-config.json')
  store = new AgentModelConfigStore(file, vault)
})
afterEach(() => rm(path.dirname(file), { recursive: true }))

const KEY = 'sk-0123456789abcdef'
const noKey = { configured: false, masked: null }

test('by default the back end answers and searches, and no key is stored', async () => {
  expect(await store.view()).toEqual({
    source: 'nuv',
    byok: { baseUrl: DEFAULT_BYOK_BASE_URL, model: '', reasoningEffort: 'off', key: noKey },
    search: { provider: 'nuv', keys: { tavily: noKey, brave: noKey, exa: noKey } },
    encryptionAvailable: true,
  })
  expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({ version: 1, source: 'nuv' })
})

test('simultaneous changes are all saved, and a key is only returned for requests with it', async () => {
  await Promise.all([
    store.setSecret('model', ` ${KEY} `),
    store.update({ source: 'byok', baseUrl: 'https://models.example/v1/chat/completions/' }),
    store.setSecret('exa', 'exa-key'),
    store.update({ model: 'large', reasoningEffort: 'high' }),
  ])
  const route = { baseUrl: 'https://models.example/v1', model: 'large', reasoningEffort: 'high' }
  expect(await store.resolveModelRoute()).toEqual({ kind: 'byok', ...route, apiKey: KEY })
  const view = await store.view()
  expect(view.byok).toEqual({ ...route, key: { configured: true, masked: 'sk-…cdef' } })
  expect(JSON.stringify(view) + (await readFile(file, 'utf8'))).not.toContain(KEY)

  expect((await store.setSecret('model', null)).byok.key).toEqual(noKey)
  await expect(store.resolveModelRoute()).rejects.toMatchObject({ name: 'AgentModelConfigError' })
  expect((await store.update({ baseUrl: '' })).byok.baseUrl).toBe(DEFAULT_BYOK_BASE_URL)
})

test('without encryption no key is saved or read, but one can be removed', async () => {
  await store.setSecret('model', KEY)
  canSeal = false
  await expect(store.setSecret('model', 'another key')).rejects.toMatchObject({
    code: 'encryption_unavailable',
  })
  await expect(store.readSecret('model')).rejects.toMatchObject({ code: 'encryption_unavailable' })
  expect(await store.readSecret('exa')).toBeNull()
  expect(await store.view()).toMatchObject({
    encryptionAvailable: false,
    byok: { key: { configured: true } },
  })
  expect((await store.setSecret('model', null)).byok.key).toEqual(noKey)
})

test('a key that was encrypted on another computer has to be entered again', async () => {
  await store.setSecret('model', KEY)
  const elsewhere = new AgentModelConfigStore(file, {
    ...vault,
    open() {
      throw new Error('foreign data')
    },
  })
  await expect(elsewhere.readSecret('model')).rejects.toMatchObject({ code: 'decrypt_failed' })
})

describe('the credentials for a web search', () => {
  test.each([
    ['nuv', 'nuv', false, null],
    ['nuv', 'byok', false, SEARCH_UNAVAILABLE_MESSAGE],
    ['tavily', 'nuv', false, null],
    ['tavily', 'byok', false, SEARCH_UNAVAILABLE_MESSAGE],
    ['tavily', 'nuv', true, { provider: 'tavily', apiKey: KEY }],
    ['tavily', 'byok', true, { provider: 'tavily', apiKey: KEY }],
  ] as const)(
    'with provider %s, a %s model and a key: %s',
    async (searchProvider, source, hasKey, outcome) => {
      await store.update({ searchProvider, source })
      if (hasKey) await store.setSecret('tavily', KEY)
      expect(await store.resolveSearchCredentials().catch(error => error.message)).toEqual(outcome)
    },
  )
})

test.each([
  [' https://a.example/v1// ', 'https://a.example/v1'],
  ['http://127.0.0.1:11434/v1/Models', 'http://127.0.0.1:11434/v1'],
  ['https://a.example/completions', 'https://a.example'],
  ['https://user:secret@a.example/v1', null],
  ['file:///etc/passwd', null],
  ['a.example/v1', null],
  [' / ', null],
])('the base URL %j is stored as %j', (text, baseUrl) => expect(normalizeBaseUrl(text)).toBe(baseUrl))

test.each([
  ['tvly-0123456', 'tvly-…3456'],
  ['0123456789ab', '012…89ab'],
  ['sk-01234567', '…67'],
  ['abcd', '…'],
])('the key %s is shown as %s', (key, masked) => expect(maskSecret(key)).toBe(masked))
