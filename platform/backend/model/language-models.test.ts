import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startModelServer } from '../../../test/support/model-server'
import { ownerOfOtherEnd } from '../../loopback/same-user'
import { LanguageModels } from './language-models'
import { modelServersOf } from './model-server'

vi.mock('../../loopback/same-user')
// The first request to the usual address loads this package. On a busy machine, that alone could take longer
// than the search for a model.
beforeAll(() => import('undici'))

let server: Awaited<ReturnType<typeof startModelServer>>
beforeEach(async () => {
  server = await startModelServer()
})
afterEach(() => {
  vi.useRealTimers()
  return server.close()
})

const nobody = { url: 'http://127.0.0.1:1/v1' }
const question = { instruction: 'Greet.', messages: [{ role: 'user' as const, content: 'Hi' }] }

test.each([
  ['the first that can chat', [{}], 'chatterbox'],
  ['the one that the user names', [{ model: 'their-own' }], 'their-own'],
])('of the models on a server, %s is found and then known', async (_, [wanted], name) => {
  const models = new LanguageModels({ modelServers: [nobody, { url: server.url, ...wanted }] })
  expect(models.lastFound).toBeNull()
  expect((await models.find())?.name).toBe(name)
  expect(models.lastFound?.name).toBe(name)
})

test('a model whose server starts later is found when it is needed', async () => {
  const settings = { modelServers: [nobody] }
  const models = new LanguageModels(settings)
  expect(await models.find()).toBeNull()
  settings.modelServers = [{ url: server.url }]
  expect(await models.find()).not.toBeNull()
})

test('the preferred server is used as soon as it runs', async () => {
  const named = { url: nobody.url, model: 'their-own' }
  const models = new LanguageModels({ modelServers: [named, { url: server.url }] })
  await models.prepare()
  const usual = models.lastFound
  expect(usual?.name).toBe('chatterbox')
  await models.prepare()
  expect(models.lastFound).toBe(usual)
  named.url = server.url
  await models.prepare()
  expect(models.lastFound?.name).toBe('their-own')
})

test.each([
  ['silent', { silenceMs: 10_000, totalMs: 60_000 }],
  ['slow', { silenceMs: 60_000, totalMs: 10_000 }],
])('a model that is too %s is told to stop, and the request ends with a timeout', async (_, patience) => {
  server.reply = () => ({ text: 'Hel', hangs: true })
  const model = await new LanguageModels({ modelServers: [{ url: server.url }] }).find()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const answer = model!.answer(question, patience, new AbortController().signal)
  expect((await answer.next()).value).toBe('Hel')
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()
  await expect(answer.next()).rejects.toMatchObject({ code: 'upstream_timeout' })
  await expect.poll(() => server.abortedRequests).toBe(1)
})

test('a model that sends nothing is no longer known, so that the next request searches again', async () => {
  server.reply = () => ({ hangs: true })
  const models = new LanguageModels({ modelServers: [{ url: server.url }] })
  const patience = { silenceMs: 100, totalMs: 60_000 }
  const answer = (await models.find())!.answer(question, patience, new AbortController().signal)
  await expect(answer.next()).rejects.toMatchObject({ code: 'upstream_timeout' })
  expect(models.lastFound).toBeNull()
})

test('a model stops writing when the request is aborted', async () => {
  server.reply = () => ({ text: 'Hel', hangs: true })
  const model = await new LanguageModels({ modelServers: [{ url: server.url }] }).find()
  const caller = new AbortController()
  const answer = model!.answer(question, { silenceMs: 60_000, totalMs: 60_000 }, caller.signal)
  await answer.next()
  caller.abort()
  await expect(answer.next()).rejects.toMatchObject({ name: 'AbortError' })
  await expect.poll(() => server.abortedRequests).toBe(1)
})

test.each([
  ['this user', process.getuid!(), true],
  ['the system', 101, true],
  ['another person', 60_001, false],
])(
  'at the usual address, only a server of this user or of the system is used: one of %s',
  async (_, owner, isAsked) => {
    vi.mocked(ownerOfOtherEnd).mockResolvedValue(owner)
    const model = await new LanguageModels({ modelServers: [{ url: server.url, isGuess: true }] }).find()
    expect(model !== null).toBe(isAsked)
    const patience = { silenceMs: 60_000, totalMs: 60_000 }
    const answer = model?.answer(question, patience, new AbortController().signal)
    if (answer) expect((await answer.next()).value).toBe('Hello')
    await answer?.return(null)
  },
)

test('the server in the environment variables comes before the usual address, which gets no key', () => {
  const usual = { url: 'http://127.0.0.1:11434/v1', isGuess: true }
  expect(modelServersOf({})).toMatchObject([usual])
  expect(modelServersOf({ NUV_MODEL_URL: 'http://desk/v1/', NUV_MODEL: 'big', NUV_MODEL_KEY: 'k' })).toEqual([
    { url: 'http://desk/v1', model: 'big', key: 'k' },
    usual,
  ])
})
