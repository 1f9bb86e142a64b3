import { beforeEach, expect, test, vi } from 'vitest'
import type { DealerCommand, DealerSelectionPayload } from '#shared/dealer/protocol'
import { dealerStateSchema } from '#shared/dealer/records'
import type { NoteEntry } from '#shared/notes/records'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleSession, sampleSnapshot } from '../base/testing/sample-snapshot'
import { DealerClient, findDealerPaneAtScreenPoint } from './client'
import { emptyDealerDragPerfReport } from './developer-requests'
import { DealerEvents, type SimulatedDragResult } from './events'
import { PendingAnswers } from './pending-answers'

const rect = { x: 0, y: 0, width: 10, height: 10 }
const pane = { frameBounds: rect, headerBounds: rect, contentBounds: rect }
const workspace = dealerStateSchema.parse({
  active: true,
  panes: [
    {
      ...pane,
      sourceId: 'google',
      title: 'Google',
      screenBounds: { x: 100, y: 50, width: 200, height: 300 },
    },
    { ...pane, sourceId: 'baidu', title: '百度', screenBounds: { x: 300, y: 50, width: 200, height: 300 } },
  ],
})
const selection: DealerSelectionPayload = {
  sourceId: 'google',
  selectionText: ' one\ntwo\n\n<script>"three" ',
  sourceTitle: ' ',
  sourceUrl: 'https://example.org/?a=1&b="2"',
}

let sent: DealerCommand[]
let notes: NoteEntry[]
let broadcastSessionSnapshot: Host['broadcastSessionSnapshot']
let client: DealerClient
let events: DealerEvents
let drags: PendingAnswers<SimulatedDragResult>
beforeEach(() => {
  installFakeDesktop()
  sent = []
  notes = []
  broadcastSessionSnapshot = vi.fn()
  const broadcastSnapshot = async () => sampleSnapshot()
  initHost({ broadcastSessionSnapshot, broadcastSnapshot } as Partial<Host> as Host)
  client = new DealerClient({
    prepare() {},
    sendCommand: async command => void sent.push(command),
    sendCommandAwaitReply: async () => ({ kind: 'paste-into-pane-result', success: true }),
  })
  drags = new PendingAnswers<SimulatedDragResult>('simulate', { ok: false, appliedMoves: 0 }, 30_000)
  events = new DealerEvents({
    client,
    notes: { append: note => notes.splice(0, 0, note) },
    perfReports: new PendingAnswers('perf', emptyDealerDragPerfReport(), 1_000),
    simulatedDrags: drags,
  })
})
const open = () => events.handleDealerHelperEvent({ kind: 'state-changed', state: workspace })

test('the state of the workspace follows the helper, and is reset when the helper exits', async () => {
  expect(client.sendDealerCommand({ kind: 'collapse' })).toBe(false)
  mainState.dealerState.stress.iteration = 7
  open()
  expect(mainState.dealerState).toMatchObject({ active: true, stress: { iteration: 7 } })
  expect(client.sendDealerCommand({ kind: 'collapse' })).toBe(true)
  expect(sent).toEqual([{ kind: 'collapse' }])

  const drag = drags.ask(() => true)
  events.handleDealerHelperExit(null, 'SIGKILL')
  expect(await drag).toEqual({ ok: false, appliedMoves: 0 })
  expect(mainState.dealerState).toMatchObject({ active: false, panes: [], stress: { iteration: 7 } })
  await vi.waitFor(() => expect(broadcastSessionSnapshot).toHaveBeenCalledOnce())
})

test('each simulated drag gets the answer with its own id', async () => {
  const ids: string[] = []
  const ask = () => drags.ask(id => ids.push(id) > 0)
  const asked = [ask(), ask()]
  for (const [index, requestId] of ids.entries()) {
    const answer = { requestId, ok: true, appliedMoves: index }
    events.handleDealerHelperEvent({ kind: 'debug-simulate-drag-result', ...answer })
  }
  expect((await Promise.all(asked)).map(({ appliedMoves }) => appliedMoves)).toEqual([0, 1])
})

test('a selection is saved as a quotation with its source, and special characters are escaped', async () => {
  open()
  events.handleDealerHelperEvent({ kind: 'send-to-notes', payload: { ...selection, selectionText: ' \n ' } })
  events.handleDealerHelperEvent({ kind: 'send-to-notes', payload: selection })
  await vi.waitFor(() => expect(sent).toEqual([{ kind: 'shell-toast', message: 'Saved to your notes' }]))
  const address = 'https://example.org/?a=1&amp;b=&quot;2&quot;'
  expect(notes.map(({ finalText }) => finalText)).toEqual([
    '<h1>Excerpt from a web page</h1>' +
      '<blockquote><p>one<br/>two</p><p>&lt;script&gt;&quot;three&quot;</p></blockquote>' +
      `<p><a href="${address}">${address}</a></p>`,
  ])
})

test.each([
  [
    { x: 100, y: 50 },
    { sourceId: 'google', pageX: 0, pageY: 0 },
  ],
  [
    { x: 300, y: 349 },
    { sourceId: 'baidu', pageX: 0, pageY: 299 },
  ],
  [{ x: 300, y: 350 }, null],
])('the site at %o on the screen is %o', (point, place) => {
  open()
  expect(findDealerPaneAtScreenPoint(point)).toEqual(place)
})

test('the helper gets nothing that the user has written or said', () => {
  open()
  const settings = { ...sampleSnapshot().settings, systemContacts: { names: ['SECRET'] } as never }
  const activeSession = sampleSession({ selectedText: 'SECRET' })
  client.sendDealerSnapshot(
    sampleSnapshot({
      settings,
      activeSession,
      partialText: 'SECRET',
      notes: [{ finalText: 'SECRET' } as never],
    }),
  )
  expect(sent).toMatchObject([{ kind: 'snapshot', snapshot: { settings: { theme: settings.theme } } }])
  expect(JSON.stringify(sent)).not.toContain('SECRET')
})
