/*
 * Drives an `AgentConversation` in place of the main process. `openPage` gives it an API whose
 * requests stay pending, and passes on events through the handlers that `follow` registers. Each
 * test thus decides in which order responses and events arrive, for example a late response after
 * the user has moved on. State is read by calling `agent()` again, since every change replaces the
 * object that it returns.
 */
import { expect, test } from 'vitest'
import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import type { PageEvents } from '#shared/ipc/messages'
import { AgentConversation, type AgentConversationApi } from './agent-conversation'
import type { AgentConversationController } from './controller'

/**
 * The id is the text itself, so two messages with the same text in one record would share an id.
 */
const said = (content: string): HomeAgentTimelineItem => ({
  id: content,
  createdAt: '',
  role: 'user',
  content,
})
/**
 * With text and without `streaming`, such an item counts as complete, and the page drops the
 * streamed text held under its id.
 */
const answered = (id: string, content: string, streaming = false): HomeAgentTimelineItem => ({
  ...{ id, createdAt: '', role: 'assistant', content, streaming },
})
/**
 * The time is the same in every record unless a test sets it. A loaded record replaces the one on
 * the page only if its time is later, so a test about newer and older records must set
 * `updatedAt`.
 */
const recordOf = (
  conversationId: string,
  fields: Partial<HomeAgentConversationRecord> = {},
): HomeAgentConversationRecord => ({
  ...{ conversationId, title: conversationId, items: [said('hello')], lastServerSeq: 0 },
  ...{ activeRun: false, updatedAt: '2026-01-01' },
  ...fields,
})

/**
 * Derives the names of the handlers from those of the events: `agentError` becomes `onAgentError`.
 */
type Events = { [Event in keyof PageEvents as `on${Capitalize<Event>}`]: (sent: PageEvents[Event]) => void }
type Name = keyof AgentConversationApi

/** Opens a conversation whose requests stay pending until the test answers them with a value or an error. */
function openPage() {
  const tell = {} as Events
  const open: { name: string; sent: unknown; settle: (answer: unknown) => void }[] = []
  // Any property that is read becomes a function, so no method has to be listed here. Names that
  // start with `on` store the handler in `tell`, and all others add a pending request to `open`.
  const api = new Proxy({} as AgentConversationApi, {
    get: (_, name: string) => (sent: unknown) => {
      if (name.startsWith('on')) return Object.assign(tell, { [name]: sent })
      return new Promise((resolve, reject) =>
        open.push({
          name,
          sent,
          // An `Error` rejects the request. Any other answer resolves it, also `undefined`, which
          // suffices for a deletion.
          settle: answer => (answer instanceof Error ? reject(answer) : resolve(answer)),
        }),
      )
    },
  })
  const conversation = new AgentConversation(api)
  // Has to run before the test sends events, because it fills `tell`. It also requests the active
  // state and the integrations, which stay pending unless a test answers them.
  conversation.follow()
  return {
    agent: conversation.read,
    // `unchanged` is the number of items at the start that the page should already hold. The
    // record then has only the items after them.
    change: (record: HomeAgentConversationRecord, unchanged?: number) =>
      tell.onAgentConversationChanged({ conversationId: record.conversationId, record, unchanged }),
    stream: (
      itemId: string,
      delta: string,
      { conversationId = 'a', reset }: { conversationId?: string; reset?: true } = {},
    ) => tell.onAgentStreamDelta({ conversationId, itemId, delta, reset }),
    fail: (conversationId: string) =>
      tell.onAgentError({ conversationId, code: 'provider_error', message: '' }),
    // Lists what was sent with the requests that are still pending. Answered ones are gone from
    // `open`.
    asked: (name: Name) => open.filter(request => request.name === name).map(({ sent }) => sent),
    /** Answers the oldest pending request of that name. */
    async answer(name: Name, answer?: unknown) {
      const index = open.findIndex(request => request.name === name)
      // Removes the request, so that the next answer for the same name goes to the one made after
      // it.
      open.splice(index, 1)[0]!.settle(answer)
      // `setImmediate` fires after the waiting promise callbacks, so the class has handled the
      // answer, up to its next request, before the test goes on.
      await new Promise(resolve => setImmediate(resolve))
    },
  }
}

const OFFLINE = new Error('offline')
const turnIn = (conversationId: string) => ({ conversationId, finalText: '', status: 'done' })

test('the first message creates a conversation, which the page shows as soon as its turn begins', async () => {
  const { agent, asked, answer, change } = openPage()
  const sent = agent().send(' hello ', 'auto', 'bear')
  // The first message is still pending, so this one is refused without a request, as the next line
  // confirms.
  expect(await agent().send('once more')).toBe(false)
  expect(asked('agentSendMessage')).toEqual([{ text: 'hello', mode: 'auto', persona: 'bear' }])
  // A record without items doesn't open the conversation, since its first message isn't known yet.
  // The second record has one, and does.
  change(recordOf('a', { items: [] }))
  change(recordOf('a', { activeRun: true }))
  expect(agent()).toMatchObject({ activeConversationId: 'a', sending: true })
  // The record with the final answer arrives before the turn has ended.
  change(recordOf('a'))
  // `activeRun` is already false here, but the page still waits for the response to its own
  // message.
  expect(agent().sending).toBe(true)
  await answer('agentSendMessage', turnIn('a'))
  expect(await sent).toBe(true)
  expect(agent().sending).toBe(false)
})

test('a turn that was begun elsewhere shows as running, even after it has caused a message to be refused', async () => {
  const { agent, answer, change } = openPage()
  change(recordOf('a', { activeRun: true }))
  expect(agent().sending).toBe(true)
  const sent = agent().send('hello')
  await answer('agentSendMessage', new Error('busy'))
  expect(await sent).toBe(false)
  // The refused message leaves its error, while `sending` falls back to `activeRun` of the record,
  // which is still true.
  expect(agent()).toMatchObject({ sending: true, error: { code: 'send_failed', message: 'busy' } })
  change(recordOf('a'))
  expect(agent().sending).toBe(false)
})

test('starting a new conversation stops the open one, whose events the page ignores until the user opens it again', async () => {
  const { agent, asked, answer, change, stream, fail } = openPage()
  change(recordOf('a', { activeRun: true }))
  void agent().send('hello')
  agent().startNew()
  expect(asked('agentStop')).toEqual(['a'])
  // Kept to compare by identity below: any change, even to equal values, would have made a new
  // object.
  const empty = agent()
  expect(empty).toMatchObject({ activeConversationId: null, record: null, sending: false })
  change(recordOf('a'))
  stream('1', 'late')
  fail('a')
  await answer('agentSendMessage', turnIn('a'))
  expect(agent()).toBe(empty)
  // The late response to the message still reloads the list. That request stays pending, so it
  // hasn't changed the state.
  expect(asked('agentListConversations')).toHaveLength(1)

  void agent().openConversation('a')
  // Opening takes the id off the list of left conversations, so its events count again before the
  // record has been loaded.
  change(recordOf('a', { title: 'again' }))
  expect(agent().record?.title).toBe('again')
})

test('a conversation that the user left before it was created does not appear later', async () => {
  const { agent, asked, change } = openPage()
  void agent().send('hello')
  // No id is known yet, so nothing can be stopped. The page remembers the message instead, and
  // recognizes the conversation by its first item, `hello`.
  agent().startNew()
  change(recordOf('a', { items: [] }))
  change(recordOf('a', { activeRun: true }))
  expect(agent().activeConversationId).toBeNull()
  expect(asked('agentStop')).toEqual(['a'])
  // Only the conversation with the remembered message was left. With none open, the page opens
  // another one that has news.
  change(recordOf('b', { items: [said('another')] }))
  expect(agent().activeConversationId).toBe('b')
})

test('when two conversations are opened in a row, the second is shown and accepts messages at once', async () => {
  const { agent, asked, answer, change } = openPage()
  change(recordOf('before', { activeRun: true }))
  // Stays pending while the user moves on. Opening another conversation gives up waiting for it
  // without stopping its turn.
  void agent().send('hello')
  void agent().openConversation('a')
  void agent().openConversation('b')
  expect(agent()).toMatchObject({ activeConversationId: 'b', record: null, sending: false })
  await answer('agentLoadConversation', recordOf('a'))
  expect(agent().record).toBeNull()
  await answer('agentLoadConversation', recordOf('b'))
  expect(agent().record?.title).toBe('b')

  void agent().send('and you?')
  // The empty object matches the message to `before`, which is still pending.
  expect(asked('agentSendMessage')).toMatchObject([{}, { conversationId: 'b' }])
  // The end of the earlier turn must not clear `sending`, which now belongs to the message in `b`.
  await answer('agentSendMessage', turnIn('before'))
  expect(agent().sending).toBe(true)
  expect(asked('agentStop')).toEqual([])
})

test('a change that arrives while a conversation is being loaded is not overwritten by the older record', async () => {
  const { agent, answer, change } = openPage()
  void agent().openConversation('a')
  change(recordOf('a', { title: 'newer', updatedAt: '2026-01-02' }))
  // This record has the default time, a day before the change, so it is ignored together with its
  // `activeRun`.
  await answer('agentLoadConversation', recordOf('a', { title: 'older', activeRun: true }))
  expect(agent()).toMatchObject({ record: { title: 'newer' }, sending: false })
})

test('a change with only the last items is added to the earlier ones; if the page lacks those, it loads them all', async () => {
  const { agent, answer, change } = openPage()
  const items = [said('hello'), answered('1', 'Hi'), said('and?')]
  // The page holds none of the two items that this change leaves out, so it can't build the record
  // and requests all of it.
  change(recordOf('a', { items: items.slice(2) }), 2)
  await answer('agentLoadConversation', recordOf('a', { items }))
  expect(agent().record?.items).toEqual(items)
  // Now three items are held. The first two are kept, and the two sent ones replace the third and
  // add a fourth.
  change(recordOf('a', { items: [said('and?'), answered('2', 'So')], updatedAt: '2026-01-02' }), 2)
  expect(agent().record?.items).toEqual([...items, answered('2', 'So')])
})

test('streamed text is shown until the record contains the complete text', () => {
  const { agent, change, stream } = openPage()
  change(recordOf('a', { items: [answered('1', '', true), answered('2', '', true)] }))
  stream('1', 'Once ')
  stream('1', 'upon')
  stream('2', 'a time')
  stream('2', 'A time', { reset: true })
  stream('2', 'elsewhere', { conversationId: 'b' })
  expect(agent().streamDeltas).toEqual(
    new Map([
      ['1', 'Once upon'],
      ['2', 'A time'],
    ]),
  )
  // Item 1 is complete, so its streamed text goes. Item 2 is still streaming and empty in the
  // record, so its text must stay.
  change(recordOf('a', { items: [answered('1', 'Once upon.'), answered('2', '', true)] }))
  expect(agent().streamDeltas).toEqual(new Map([['2', 'A time']]))
})

test('a renamed conversation has its new title everywhere, and a deleted one disappears', async () => {
  const { agent, asked, answer, change } = openPage()
  const listed = { id: 'a', title: 'a', updatedAt: 'then', messageCount: 1 }
  void agent().refreshConversations()
  await answer('agentListConversations', [listed])
  change(recordOf('a'))
  // A title of spaces is empty after trimming and sends no request, so only `Trip` is asked for.
  void agent().renameConversation('a', '  ')
  void agent().renameConversation('a', ' Trip ')
  expect(asked('agentRenameConversation')).toEqual([{ id: 'a', title: 'Trip' }])
  // With an empty time in the response, the list entry and the record each keep their own.
  await answer('agentRenameConversation', { id: 'a', title: 'Trip', updatedAt: '' })
  expect(agent().conversations).toEqual([{ ...listed, title: 'Trip' }])
  expect(agent().record).toMatchObject({ title: 'Trip', updatedAt: '2026-01-01' })

  void agent().removeConversation('a')
  await answer('agentDeleteConversation')
  expect(agent().activeConversationId).toBeNull()
  // The list that was requested after renaming arrives late, and still contains the deleted conversation.
  const [older, newer] = [[listed], []]
  // Renaming and deleting each requested the list. Only the response to the latest request counts,
  // so this one must not bring the conversation back.
  await answer('agentListConversations', older)
  await answer('agentListConversations', newer)
  expect(agent().conversations).toEqual([])
})

test.each<[string, Name, (agent: AgentConversationController) => unknown]>([
  ['load_failed', 'agentLoadConversation', agent => agent.openConversation('a')],
  ['delete_failed', 'agentDeleteConversation', agent => agent.removeConversation('a')],
  ['rename_failed', 'agentRenameConversation', agent => agent.renameConversation('a', 'b')],
  ['controls_failed', 'agentUpdateControls', agent => agent.updateControls('auto')],
  ['feedback_failed', 'agentSubmitFeedback', agent => agent.submitFeedback('1', 'up', 'text')],
  ['approval_failed', 'agentApproveTool', agent => agent.approveTool('1', 'always')],
  ['approval_failed', 'agentDismissApproval', agent => agent.dismissApproval('1')],
  ['interaction_failed', 'agentDismissInteraction', agent => agent.dismissInteraction('1')],
])('the error is %s when %s fails', async (code, name, run) => {
  const { agent, answer, change } = openPage()
  change(recordOf('a'))
  // Not awaited, because the operation can't finish before the next line answers its request.
  void run(agent())
  await answer(name, OFFLINE)
  expect(agent().error).toEqual({ conversationId: 'a', code, message: 'offline' })
  agent().clearError()
  expect(agent().error).toBeNull()
})

test('integrations that cannot be read are shown as failing', async () => {
  const { agent, answer } = openPage()
  // `follow` made this request in `openPage`. As no integrations were known before, the page falls
  // back to its fixed list of three.
  await answer('agentListIntegrations', OFFLINE)
  expect(agent().integrations.map(({ label, status }) => [label, status])).toEqual([
    ['Notion', 'error'],
    ['Gmail', 'error'],
    ['Google Calendar', 'error'],
  ])
})
