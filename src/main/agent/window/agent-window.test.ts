import { beforeEach, expect, test, vi } from 'vitest'
import { type HomeAgentTimelineItem, homeAgentConversationRecordSchema } from '#shared/agent/records'
import { type DemoWorkspace, setDemoWorkspace } from '../../base/demo-state'
import { mainState } from '../../base/state'
import { type FakeDesktop, installFakeDesktop } from '../../base/testing/fake-desktop'
import type { FakeWindow } from '../../base/testing/fake-windows'
import { sampleSession } from '../../base/testing/sample-snapshot'
import { AgentWindowHost } from './agent-window'
import { AgentEventRouter } from './event-router'

let desktop: FakeDesktop
let main: FakeWindow
let host: AgentWindowHost
let events: AgentEventRouter

beforeEach(() => {
  desktop = installFakeDesktop()
  main = desktop.windows.create({ width: 1000, height: 700, page: {} })
  mainState.mainWindow = main
  mainState.activeSession = null
  main.focus()
  host = new AgentWindowHost()
  events = new AgentEventRouter(host)
})

function open(conversationId = 'a'): FakeWindow {
  host.showAgentWindowForConversation(conversationId)
  const window = desktop.windows.created.at(-1)!
  window.emit('readyToShow')
  return window
}

const snapshots = (window: FakeWindow) => window.page.received('nuv:agent-window:snapshot')

test('the window opens above the others without taking the focus, and can show another conversation', async () => {
  const window = open()
  expect([window.isVisible(), window.isAlwaysOnTop(), host.isAgentWindowFocused()]).toEqual([
    true,
    true,
    false,
  ])
  await vi.waitFor(() => expect(window.page.address).toMatch(/theme=light#\/agent-window$/))
  window.minimize()
  expect(open('b')).toBe(window)
  expect(window.isMinimized()).toBe(false)
  expect(snapshots(window)).toMatchObject([{ conversationId: 'b', pinned: true, collapsed: false }])
  host.setAgentWindowPinned(false)
  expect([window.isAlwaysOnTop(), snapshots(window).at(-1)]).toMatchObject([false, { pinned: false }])
})

test('a collapsed window gets its old height back, also when it is closed and opened again', () => {
  const window = open()
  window.setBounds({ x: 300, height: 500 })
  host.setAgentWindowCollapsed(true)
  host.setAgentWindowCollapsed(true)
  expect([window.bounds().height, window.isResizable]).toEqual([40, false])
  host.setAgentWindowCollapsed(false)
  expect([window.bounds().height, window.isResizable]).toEqual([500, true])
  host.setAgentWindowCollapsed(true)
  window.close()
  expect([host.conversationId, mainState.agentWindow]).toEqual([null, null])
  expect(open().bounds()).toMatchObject({ x: 300, height: 500 })
  expect(host.buildAgentWindowSnapshot(null).collapsed).toBe(false)
})

test('the main window gets all events, the agent’s window only those of its conversation', () => {
  const window = open()
  for (const conversationId of ['a', 'b']) {
    events.emit('agentStreamDelta', { conversationId, itemId: 'i', delta: conversationId })
  }
  const deltas = (of: FakeWindow) => of.page.received('nuv:agent:stream-delta').length
  expect([deltas(main), deltas(window)]).toEqual([2, 1])
})

test('events of the user’s own conversations are not sent in demo mode', () => {
  setDemoWorkspace({ locale: 'en' } as DemoWorkspace)
  events.emit('agentError', { conversationId: 'a', code: 'demo_mode', message: '' })
  setDemoWorkspace(null)
  expect(main.page.received('nuv:agent:error')).toEqual([])
})

test('a question expands a collapsed window', () => {
  open()
  host.setAgentWindowCollapsed(true)
  host.bringUp({ takesFocus: true })
  expect(host.buildAgentWindowSnapshot(null).collapsed).toBe(false)
})

const ask = (questions: string[], command?: string) => {
  const items = questions.map(
    id => ({ id, role: 'interaction', status: 'pending', command }) as HomeAgentTimelineItem,
  )
  const record = { ...homeAgentConversationRecordSchema.parse({ conversationId: 'a' }), items }
  events.emit('agentConversationChanged', { conversationId: 'a', record })
}

test('each question brings the window to the front once', () => {
  const window = open()
  const isBroughtUp = (...questions: string[]) => {
    main.focus()
    ask(questions)
    return window.isFocused()
  }
  expect([isBroughtUp(), isBroughtUp('1'), isBroughtUp('1'), isBroughtUp(), isBroughtUp('2')]).toEqual([
    false,
    true,
    false,
    false,
    true,
  ])
})

test('a question for consent expands the window but doesn’t take the focus', () => {
  const window = open()
  host.setAgentWindowCollapsed(true)
  main.focus()
  ask(['1'], 'rm -r notes')
  expect([window.isFocused(), host.buildAgentWindowSnapshot(null).collapsed]).toEqual([false, false])
})

test('a question takes the focus only after a running dictation has ended', () => {
  const window = open()
  mainState.activeSession = sampleSession()
  ask(['1'])
  events.bringUpQuestion()
  expect(window.isFocused()).toBe(false)
  mainState.activeSession = null
  events.bringUpQuestion()
  expect(window.isFocused()).toBe(true)
})

test('an error from before the page was loaded is sent to it once', () => {
  const window = open()
  const fail = (code: string) => events.emit('agentError', { conversationId: 'a', code, message: '' })
  const told = () => window.page.received('nuv:agent:error').splice(0)
  fail('early')
  // The failed turn still adds its last steps to the record, which must not delete the unseen error.
  const items = [{ id: '1', role: 'assistant' } as HomeAgentTimelineItem]
  const record = homeAgentConversationRecordSchema.parse({ conversationId: 'a', activeRun: true })
  events.emit('agentConversationChanged', { conversationId: 'a', record: { ...record, items } })
  window.page.sent.length = 0
  events.follow(main.page, 'a')
  expect(told()).toEqual([])
  events.follow(window.page, 'a')
  expect(told()).toMatchObject([{ code: 'early' }])
  fail('late')
  window.page.sent.length = 0
  events.follow(window.page, 'a')
  expect(told()).toEqual([])
})

test('a crashed page is reloaded, but after too many crashes its window is closed', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const window = open()
  for (let time = 0; time < 3; time++) {
    window.page.crash()
    expect([window.page.isCrashed(), window.isDestroyed()]).toEqual([false, false])
  }
  window.page.crash()
  expect(mainState.agentWindow).toBeNull()
})
