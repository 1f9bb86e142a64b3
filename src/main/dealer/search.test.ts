import { beforeEach, expect, test, vi } from 'vitest'
import type { DealerCommand } from '#shared/dealer/protocol'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { NotSignedInError } from '../backend/authorized-client'
import type { BackendRequest } from '../backend/backend-client'
import { type Host, initHost } from '../base/host'
import { noticedWork } from '../base/notices'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { transformDealerQueries } from './query-transform'
import { DealerSearch } from './search'

const SPOKEN = 'please tell me why the sky is blue'

let desktop: FakeDesktop
let settings: UserSettings
let sent: DealerCommand[]
let asked: { destination: string; source_id: string }[]
let answers: { ai?: string | Error; search?: string | Error }
let canStart: boolean
let isPrepared: boolean
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  desktop = installFakeDesktop()
  initHost({ broadcastSessionSnapshot() {} } as Partial<Host> as Host)
  settings = { ...DEFAULT_SETTINGS, dealerOpenMode: 'nuv-window' }
  sent = []
  asked = []
  answers = { ai: ' Why is the sky blue? ', search: 'sky blue' }
  canStart = true
  isPrepared = false
})

const backend = {
  async request(_path: string, { body }: BackendRequest = {}) {
    const question = body as (typeof asked)[number]
    asked.push(question)
    const answer = answers[question.destination as 'ai' | 'search']
    if (answer === undefined) return new Promise<never>(() => {})
    if (answer instanceof Error) throw answer
    return Response.json({ text: answer, destination: question.destination, model: 'm', prompt_version: '1' })
  },
}

/** Searches for a dictated text. `isKept` tells whether the text was stored in the history. */
async function search(text = SPOKEN, isCurrent = () => true): Promise<{ isKept: boolean }> {
  const keepInHistory = vi.fn(async () => {})
  const services = {
    client: {
      prepareWorkspace() {
        isPrepared = true
      },
      async postDealerCommand(command: DealerCommand) {
        sent.push(command)
        return canStart
      },
    },
    settings: { read: async () => settings },
    outside: desktop.outside,
    transformDealerQueries: (query: string, current: UserSettings) =>
      transformDealerQueries(backend, query, current),
  }
  await new DealerSearch(services).searchFor({ text, isCurrent, keepInHistory })
  return { isKept: keepInHistory.mock.calls.length > 0 }
}

const choose = (...ids: DealerSourceId[]) => ids.map((id, order) => ({ id, order, enabled: true }))
const notice = () => mainState.hudNotice?.message

test('chats and search engines each get their own wording, by one request for each kind', async () => {
  settings.dealerSources = choose('google', 'chatgpt', 'baidu')
  expect(await search()).toEqual({ isKept: false })
  expect(asked).toMatchObject([
    { destination: 'ai', source_id: 'chatgpt', text: SPOKEN, profession: 'general' },
    { destination: 'search', source_id: 'google' },
  ])
  const queryOverrides = { google: 'sky blue', baidu: 'sky blue', chatgpt: 'Why is the sky blue?' }
  const sources = settings.dealerSources
  expect(sent).toEqual([{ kind: 'open-windows', query: SPOKEN, sources, queryOverrides }])
})

test('the dictated words are searched if the back end fails or takes longer than 2.5 seconds', async () => {
  settings.dealerSources = choose('google', 'chatgpt')
  answers = { ai: new Error('busy') }
  vi.useFakeTimers()
  const searched = search()
  await vi.advanceTimersByTimeAsync(2_499)
  expect([isPrepared, sent, notice()]).toEqual([true, [], 'Searching…'])
  await vi.advanceTimersByTimeAsync(1)
  vi.useRealTimers()
  await searched
  expect(notice()).toBeUndefined()
  expect(sent[0]).not.toHaveProperty('queryOverrides')
})

test.each([
  ['rewritten', 'sky blue', 'https://www.google.com/search?q=sky%20blue'],
  ['signed out', new NotSignedInError(), `https://www.google.com/search?q=${encodeURIComponent(SPOKEN)}`],
])('the user’s own browser gets an address for each site: %s', async (_, answer, address) => {
  settings.dealerOpenMode = 'browser'
  answers = { search: answer }
  const { openUrl } = desktop.outside
  desktop.outside.openUrl = async url => {
    if (url.includes('sogou')) throw new Error('no')
    return openUrl(url)
  }
  expect(await search()).toEqual({ isKept: false })
  expect(desktop.opened).toEqual([address, expect.stringContaining('https://www.baidu.com/s?wd=')])
  expect([asked.length, isPrepared]).toEqual([1, false])
  expect(notice()).toBe('Opened 2 sources in your browser')
})

test('an empty dictation shows a notice, and a search that another dictation replaces opens nothing', async () => {
  expect(await search('')).toEqual({ isKept: false })
  expect(notice()).toBe('No words were heard, so nothing was searched.')
  expect(await search(SPOKEN, () => false)).toEqual({ isKept: true })
  expect([sent, notice()]).toEqual([[], undefined])
})

test('Escape cancels a search while the HUD shows that it is running', async () => {
  settings.dealerSources = choose('google')
  answers = {}
  vi.useFakeTimers()
  const searched = search()
  await vi.advanceTimersByTimeAsync(1000)
  noticedWork()!.giveUp()
  expect(notice()).toBe('Dictation cancelled')
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  expect(await searched).toEqual({ isKept: true })
  expect([sent, noticedWork()]).toEqual([[], null])
})

test('a search that is cancelled while the browser starts is stored in the history', async () => {
  settings.dealerOpenMode = 'browser'
  desktop.outside.openUrl = async () => void noticedWork()!.giveUp()
  expect(await search()).toEqual({ isKept: true })
})

test.each([
  ['the helper does not start', () => (canStart = false), 'The search workspace could not be opened.'],
  [
    'no site is chosen',
    () => (settings.dealerSources = []),
    'No search sources are switched on. Choose some',
  ],
  [
    'no browser opens',
    () => {
      settings.dealerOpenMode = 'browser'
      desktop.outside.openUrl = () => Promise.reject(new Error('none'))
    },
    'Your browser could not be opened.',
  ],
])(
  'if %s, the question is stored in the history and a notice gives the reason',
  async (_, spoil, message) => {
    spoil()
    expect(await search()).toEqual({ isKept: true })
    expect(mainState.hudNotice).toMatchObject({
      message: expect.stringContaining(message),
      wordsIn: 'history',
    })
  },
)

test('if more than five sites are switched on, the first five open', async () => {
  settings.dealerSources = choose('google', 'chatgpt', 'baidu', 'kimi', 'qwen', 'sogou').reverse()
  await search()
  expect(sent[0]).toMatchObject({ sources: choose('google', 'chatgpt', 'baidu', 'kimi', 'qwen') })
  expect(notice()).toBe('Opened the first 5 sources, the most allowed at once.')
})
