/*
 * Runs the agent window in a page while the test plays the main process: it answers requests,
 * records them, and sends snapshots and errors as events. The tests share one page and one record
 * of requests, so they build on each other and depend on their order.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { HomeAgentConversationRecord } from '#shared/agent/records'
import { EVENT_CHANNELS, REQUEST_CHANNELS } from '#shared/ipc/channels'
import { agentWindowSnapshotSchema } from '#shared/snapshot/records'
import { SourcePage } from '../../../../test/support/source-page'

/**
 * Holds the channel and then the arguments of each request. It isn't cleared between tests, so
 * counts include the requests of earlier ones.
 */
const asked: unknown[][] = []
const conversation = (id: string): HomeAgentConversationRecord => ({
  ...{ conversationId: id, title: `About ${id}`, items: [], lastServerSeq: 0 },
  ...{ activeRun: false, updatedAt: '' },
})
/**
 * Parsing fills in the members left out here. The second test relies on the window being pinned
 * and expanded by default, since it presses "Unpin" and "Collapse" first.
 */
const snapshot = agentWindowSnapshotSchema.parse({
  uiLocale: { resolved: 'en' },
  conversationId: 'Rome',
  loggedIn: true,
  voiceHotkey: 'CommandOrControl+Space',
})

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/agent-window.tsx'))
  // Exposed before `open` is called, so that requests made while the page opens find an answer.
  await page.expose('askMain', (channel: string, ...sent: unknown[]) => {
    asked.push([channel, ...sent])
    if (channel === REQUEST_CHANNELS.agentWindowGetSnapshot) return snapshot
    // The title is made from the requested id, so the heading reveals which conversation was
    // loaded.
    if (channel === REQUEST_CHANNELS.agentLoadConversation)
      return conversation((sent[0] as { id: string }).id)
    return null
  })
  await page.call('open')
})
// `page` is still unset if opening it failed, hence the `?.`.
afterAll(() => page?.close())

/**
 * Starts from the first snapshot each time, so a change lasts only until the next call unless
 * repeated. That is why later calls name `Paris` again.
 */
const tell = (change: object) =>
  page.call('tell', EVENT_CHANNELS.agentWindowSnapshot, { ...snapshot, ...change })
const press = (name: string) => page.call('press', name)
const read = (selector: string) => page.call('read', selector)
/**
 * Keeps only the first argument of each request.
 */
const requests = (name: keyof typeof REQUEST_CHANNELS) =>
  asked.filter(([channel]) => channel === REQUEST_CHANNELS[name]).map(([, sent]) => sent)

test('the window shows the conversation that the snapshot names, and loads it once', async () => {
  await expect.poll(() => read('h1')).toEqual(['About Rome'])
  expect(await read('.agent-window__hint')).toEqual(['Press Ctrl+Space to speak'])
  await tell({ voiceHotkey: '' })
  await expect.poll(() => read('.agent-window__hint')).toEqual([])
  await tell({ conversationId: 'Paris' })
  await expect.poll(() => read('h1')).toEqual(['About Paris'])
  // Three snapshots lead to two loads, because the one that only cleared the hotkey named the same
  // conversation.
  expect(requests('agentLoadConversation')).toEqual([{ id: 'Rome' }, { id: 'Paris' }])
})

test('the buttons request the opposite state, and change when the snapshot does', async () => {
  await page.type('What about')
  await press('Unpin')
  await press('Collapse')
  // Pressing the buttons has changed nothing in the window yet; this snapshot does. The next
  // presses must therefore request the reverse: pinned `true` and collapsed `false`.
  await tell({ conversationId: 'Paris', pinned: false, collapsed: true })
  await expect.poll(() => read('main')).toEqual([])
  await press('Pin')
  await press('Expand')
  await press('Close')
  expect(requests('agentWindowSetPinned')).toEqual([false, true])
  expect(requests('agentWindowSetCollapsed')).toEqual([true, false])
  expect(requests('agentWindowClose')).toHaveLength(1)
  // Arrives while the window is collapsed, so no toast may be visible yet.
  await page.call('tell', EVENT_CHANNELS.agentError, {
    conversationId: 'Paris',
    code: 'rate_limited',
    message: '',
  })
  expect(await read('.toast')).toEqual([])

  // Leaving out `collapsed` expands the window again. The draft typed at the start and the error
  // that came in meanwhile must both appear.
  await tell({ conversationId: 'Paris' })
  await expect.poll(() => page.hear()).toBe('textbox What do you need? What about')
  await expect.poll(() => read('.toast strong')).toEqual(['Too many requests. Try again in a moment.'])
})

test('a user who is signed out gets a button that opens the main window', async () => {
  await tell({ conversationId: 'Paris', loggedIn: false })
  await expect.poll(() => read('footer button')).toHaveLength(1)
  await press('Sign in to use Nuvra Agent')
  expect(requests('showMainWindow')).toHaveLength(1)
})
