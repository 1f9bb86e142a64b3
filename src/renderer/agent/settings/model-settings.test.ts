/*
 * Tests `AgentModelSettings` against a fake API that keeps its config in `stored` and answers each
 * change with the whole new config. Before each test the config is reset to the user's own model
 * without any keys, and a fresh instance loads it. The tests then look at the drafts, the calls
 * made and the state of the probes, above all where saving, typing and testing overlap.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentModelConfigView, StoredKeyView } from '#shared/agent/model'
import { AgentModelSettings, type AgentModelSettingsApi } from './model-settings'

const NO_KEY: StoredKeyView = { configured: false, masked: null }
let stored: AgentModelConfigView
/**
 * Replaces `stored` with a new object instead of changing it, so a config that the settings
 * already hold doesn't change behind their back.
 */
const answer = (changed: Partial<AgentModelConfigView>) => {
  stored = { ...stored, ...changed }
  return stored
}
/**
 * `agentModelConfigUpdate` takes a partial patch: a missing source or provider keeps its stored
 * value, and whatever else is in the patch goes into `byok`. `{ model: 'lar' }` therefore changes
 * the model name alone.
 */
const api = {
  agentModelConfigGet: async () => stored,
  agentModelConfigUpdate: vi.fn<AgentModelSettingsApi['agentModelConfigUpdate']>(
    async ({ source = stored.source, searchProvider = stored.search.provider, ...byok }) =>
      answer({
        source,
        search: { ...stored.search, provider: searchProvider },
        byok: { ...stored.byok, ...byok },
      }),
  ),
  agentModelConfigSetSecret: vi.fn<AgentModelSettingsApi['agentModelConfigSetSecret']>(async () =>
    answer({ byok: { ...stored.byok, key: { configured: true, masked: 'sk-…' } } }),
  ),
  agentModelTest: vi.fn<AgentModelSettingsApi['agentModelTest']>(),
  agentSearchTest: vi.fn<AgentModelSettingsApi['agentSearchTest']>(),
} satisfies AgentModelSettingsApi
const onSourceChange = vi.fn()
let settings: AgentModelSettings

beforeEach(async () => {
  // Forgets recorded calls but keeps the implementations, which the fake API needs in the next
  // test.
  vi.clearAllMocks()
  // Failed requests are logged by the settings, and some tests provoke them.
  vi.spyOn(console, 'error').mockReturnValue()
  stored = {
    source: 'byok',
    byok: { baseUrl: 'https://a.b/v1', model: 'small', reasoningEffort: 'off', key: NO_KEY },
    search: { provider: 'nuv', keys: { tavily: NO_KEY, brave: NO_KEY, exa: NO_KEY } },
    encryptionAvailable: true,
  }
  settings = new AgentModelSettings(api, onSourceChange)
  // Must finish before a test starts: without a config the source is unknown, and `nuv` wouldn't
  // be refused as a search provider.
  await settings.load()
})

test('saving one field keeps unsaved text in the others, and text that is typed while it is being saved', async () => {
  settings.writeText('baseUrl', 'https://c.d/v1')
  settings.writeText('model', 'lar')
  // Types `large` while the request for `lar` is under way. The draft no longer equals the text
  // that was sent, so it must survive the save; the second save sends `large` and then removes the
  // draft.
  api.agentModelConfigUpdate.mockImplementationOnce(async ({ model = '' }) => {
    settings.writeText('model', 'large')
    return answer({ byok: { ...stored.byok, model } })
  })
  await settings.saveTexts('model')
  expect(stored.byok).toMatchObject({ baseUrl: 'https://a.b/v1', model: 'lar' })
  expect(settings.read().texts).toMatchObject({ baseUrl: 'https://c.d/v1', model: 'large' })
  await settings.saveTexts('model')
  expect(settings.read().texts.model).toBeUndefined()
})

test('a test that starts with the click that leaves a field uses the new text, which is saved only once', async () => {
  api.agentModelTest.mockImplementation(async () => ({ ok: true, latencyMs: 5, toolCalls: true }))
  settings.writeKey('model', ' sk-1 ')
  // Deliberately not awaited, as when a blur and a click follow each other. The test's own saves
  // wait for this one, then find no draft left, so the key is sent once, without its surrounding
  // spaces.
  void settings.saveKey('model')
  await settings.testModel()
  expect(api.agentModelConfigSetSecret).toHaveBeenCalledExactlyOnceWith({ slot: 'model', key: 'sk-1' })
  expect(settings.read().modelProbe).toMatchObject({ phase: 'ended', result: { ok: true } })
})

// The first two messages match `encrypt` or `加密` and give the text about encryption; `disk full`
// matches neither and gives the general one. The probe returns to idle, since no test took place.
test.each([
  ['This system can’t encrypt, so the API key can’t be saved', '系统加密存储不可用，无法安全保存密钥。'],
  ['系统加密存储不可用，无法安全保存 API Key', '系统加密存储不可用，无法安全保存密钥。'],
  ['disk full', '保存失败，请重试。'],
])('a key that can’t be saved (%s) stays in its field, and nothing is tested', async (message, told) => {
  api.agentModelConfigSetSecret.mockRejectedValueOnce(new Error(message))
  settings.writeKey('model', 'sk-1')
  await settings.testModel()
  expect(settings.read()).toMatchObject({
    saveFailure: told,
    keys: { model: 'sk-1' },
    modelProbe: { phase: 'idle' },
  })
  expect(api.agentModelTest).not.toHaveBeenCalled()
})

// The message of the error doesn't matter: when the texts can't be saved, `testModel` ends with
// `invalid_url` without calling the API's test.
test('an invalid address is reported as the result of the test', async () => {
  api.agentModelConfigUpdate.mockRejectedValueOnce(new Error('no address'))
  settings.writeText('baseUrl', 'nowhere')
  await settings.testModel()
  expect(settings.read().modelProbe).toMatchObject({ result: { reason: 'invalid_url' } })
})

test('with the user’s own model Nuvra’s search can’t be selected; after a change of the service, the result of its test is ignored', async () => {
  settings.selectSearchProvider('nuv')
  settings.selectSearchProvider('exa')
  await vi.waitFor(() => expect(settings.read().config?.search.provider).toBe('exa'))
  // One call for two selections: `nuv` was refused before it reached the API.
  expect(api.agentModelConfigUpdate).toHaveBeenCalledOnce()
  // The promise's executor runs at once and replaces this with a function that ends the search
  // test, so the test can decide when the answer arrives.
  let end = () => {}
  api.agentSearchTest.mockReturnValueOnce(
    new Promise(resolve => (end = () => resolve({ ok: true, latencyMs: 5, resultCount: 1 }))),
  )
  const tested = settings.testSearch()
  // Waits until the request is really under way. Selecting `tavily` then puts another object into
  // `searchProbe`, and the late answer for `exa` no longer finds its own.
  await vi.waitFor(() => expect(api.agentSearchTest).toHaveBeenCalledExactlyOnceWith('exa'))
  settings.selectSearchProvider('tavily')
  end()
  await tested
  expect(settings.read().searchProbe).toEqual({ phase: 'idle' })
})

test('onSourceChange is called only when the source of the model has changed', async () => {
  // The answer to this change still has the source `byok`, so it must not trigger the callback.
  // The next one changes the source to `nuv` and does.
  settings.selectSearchProvider('exa')
  settings.selectSource('nuv')
  await vi.waitFor(() => expect(onSourceChange).toHaveBeenCalledOnce())
  expect(stored.source).toBe('nuv')
})
