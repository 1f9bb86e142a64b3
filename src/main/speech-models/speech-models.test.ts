import { mkdtempSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SpeechLanguage } from '#shared/languages'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { SpeechModels } from '../../../platform/backend/speech/models/speech-models'
import { ModelHost } from '../../../platform/backend/testing/model-host'
import { startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { waitUntil } from '../../../platform/virtual-desktop/wait-until'
import { TestInstallation } from '../account/testing/test-installation'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { temporaryRecordings } from '../recordings/testing/temporary-recordings'
import { createSpeechModels } from '.'

let host: ModelHost
let models: SpeechModels
let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation
let home: ReturnType<typeof temporaryRecordings>
let feature: ReturnType<typeof createSpeechModels>['feature']
let bringLateTexts: () => void
let speechLanguage: SpeechLanguage
const understand = vi.fn(async () => 'We meet at three.')

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  host = await ModelHost.start()
  home = temporaryRecordings()
  const { address, published } = host
  const japanese = { ...published, name: 'other', languages: ['ja' as const] }
  const dataFolder = mkdtempSync(path.join(home.folder, 'models-'))
  models = new SpeechModels({ dataFolder, locale: 'zh-CN', published: [published, japanese], address })
  backend = await startTestBackend({ speechModels: models })
  here = await TestInstallation.create(backend)
  await here.signIn(await TestUser.register(backend, 'ada@example.com'))
  initHost({ ...here.account.feature.host, ...here.host, broadcastSessionSnapshot() {} } as unknown as Host)
  speechLanguage = 'en'
  ;({ feature, bringLateTexts } = createSpeechModels({
    client: here.account.client,
    settings: { read: async () => ({ ...DEFAULT_SETTINGS, speechLanguage }) },
    outside: here.desktop.outside,
    history: home.stores.history,
    understand,
  }))
  feature.accountRefreshed!()
  await waitUntil('it knows the models', () => feature.live!().speechModels)
})
afterEach(async () => {
  await feature.stop!()
  await backend.close()
  await here.remove()
  home.remove()
  host.close()
  vi.restoreAllMocks()
})

function choose(language: SpeechLanguage) {
  const before = { ...DEFAULT_SETTINGS, speechLanguage }
  speechLanguage = language
  feature.settingsChanged!({ before, after: { ...before, speechLanguage }, skipDictionarySync: false })
}
const shows = (language: SpeechLanguage, state: string) =>
  waitUntil(
    `${language} is ${state}`,
    () => feature.live!().speechModels?.languages[language]?.state === state,
  )
function addWaiting(sessionId: string, awaitedLanguage: SpeechLanguage = 'zh') {
  home.addHistoryEntry(sessionId)
  const entry = home.stores.history.list().find(one => one.sessionId === sessionId)!
  home.stores.history.append({ ...entry, state: 'error', finalText: '', awaitedLanguage })
}

test('the model of a chosen language is downloaded; that of the previous one stops, unless dictations wait for it', async () => {
  host.answer = host.handOutUpTo(10)
  choose('auto')
  choose('ja')
  await Promise.all([shows('zh', 'stopped'), shows('ja', 'fetching')])
  choose('auto')
  await Promise.all([shows('zh', 'fetching'), shows('ja', 'stopped')])
  addWaiting('spoken')
  choose('ja')
  await shows('ja', 'fetching')
  expect(models.stateOf('zh').state).toBe('fetching')
})

test('a download that the user has stopped continues only when the user requests it', async () => {
  host.answer = host.handOutUpTo(10)
  choose('zh')
  await shows('zh', 'fetching')
  await feature.requests!.stopSpeechModel!(null as never, 'zh')
  await shows('zh', 'stopped')
  feature.accountRefreshed!()
  feature.online!()
  host.answer = host.handOut
  await feature.requests!.fetchSpeechModel!(null as never, 'ja')
  await shows('ja', 'ready')
  expect(models.stateOf('zh').state).toBe('stopped')
})

test('when the model for the system’s language can’t be downloaded, its dictations are transcribed in the language that the user chooses', async () => {
  host.answer = (_request, response) => response.writeHead(503).end()
  choose('auto')
  await shows('zh', 'failed')
  addWaiting('spoken', 'auto')
  addWaiting('spoken in Chinese', 'zh')
  choose('ja')
  await shows('ja', 'failed')
  choose('en')
  await vi.waitFor(() => expect(understand).toHaveBeenCalledWith('spoken', 'en'))
  host.answer = host.handOut
  feature.online!()
  await vi.waitFor(() => expect(understand).toHaveBeenCalledWith('spoken in Chinese', 'zh'))
})

test('dictations wait for a model whose download the network has interrupted', async () => {
  host.answer = host.handOutUpTo(10)
  choose('zh')
  const hasPart = () => (models.stateOf('zh') as { receivedBytes?: number }).receivedBytes === 10
  await waitUntil('a part has arrived', hasPart)
  choose('en')
  await shows('zh', 'stopped')
  host.answer = request => request.destroy()
  choose('zh')
  await shows('zh', 'failed')
  speechLanguage = 'en'
  addWaiting('first', 'en')
  addWaiting('interrupted', 'auto')
  addWaiting('last', 'en')
  bringLateTexts()
  await vi.waitFor(() => {
    for (const id of ['first', 'last']) expect(understand).toHaveBeenCalledWith(id, 'en')
  })
  host.answer = host.handOut
  feature.online!()
  await vi.waitFor(() => expect(understand).toHaveBeenCalledWith('interrupted', 'auto'))
})

test('waiting dictations get their text while another model is still being downloaded, but deleted ones do not', async () => {
  const neverCome = host.handOutUpTo(10)
  host.answer = (request, response) =>
    (request.url === '/other.tar.bz2' ? neverCome : host.handOut)(request, response)
  await feature.requests!.fetchSpeechModel!(null as never, 'ja')
  for (const id of ['kept', 'silent', 'trashed']) addWaiting(id)
  understand.mockImplementation(async (...[sessionId]: unknown[]) => {
    if (sessionId === 'trashed') home.stores.history.softDelete('trashed')
    return sessionId === 'silent' ? '' : 'We meet at three.'
  })
  choose('zh')
  await waitUntil('it says so', () => mainState.hudNotice?.kind === 'success')
  const entries = Object.fromEntries(home.stores.history.list().map(entry => [entry.sessionId, entry]))
  expect(entries).toMatchObject({
    kept: { state: 'done', deliveredText: 'We meet at three.' },
    silent: { state: 'error', finalText: '', error: expect.any(String) },
  })
  expect(Object.keys(entries)).toHaveLength(2)
  expect(entries.silent).not.toHaveProperty('awaitedLanguage')
})
