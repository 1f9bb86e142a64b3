/*
 * Tests the reducer of the to-do page through a real store, together with the functions that
 * derive the status of the composer and the synchronisation badge. Many checks concern actions
 * that must change nothing, since the page starts work only after a change of state. Others follow
 * the composer, the details pane and the remembered subtasks as new snapshots arrive.
 */
import { expect, test } from 'vitest'
import type { HelpDoSnapshot } from '#shared/todo/records'
import { createReducerStore } from '../base/useReducerStore'
import {
  composerStatus,
  createHelpDoPageState,
  type HelpDoPageAction,
  helpDoPageReducer,
  helpDoSyncBadge,
  type TodoPageData,
} from './page-state'
import { sampleTodo, sampleTodos } from './testing/sample-todos'

const loaded = (members: Partial<HelpDoSnapshot> = {}) =>
  ({ type: 'loaded', data: sampleTodos({ todos: [sampleTodo({ id: 'a' })], ...members }) }) as const
const input = (text: string) => ({ type: 'input', text }) as const

function open(...actions: HelpDoPageAction[]) {
  const store = createReducerStore(createHelpDoPageState(), helpDoPageReducer)
  for (const action of actions) store.send(action)
  return store
}

// Each row gives an action and the actions sent before it. `send` returns false only if the
// reducer returns the same object, so a needless copy of the state would fail here.
test.each<[HelpDoPageAction, HelpDoPageAction[]]>([
  [{ type: 'submit' }, []],
  [{ type: 'submit' }, [input('  ')]],
  [{ type: 'submit' }, [input('Call Ada'), { type: 'submit' }]],
  [input('more'), [input('Call Ada'), { type: 'submit' }]],
  [{ type: 'created' }, [input('Call Ada')]],
  [{ type: 'retry' }, [input('Call Ada')]],
  [{ type: 'begin_mutation', id: 'a' }, [{ type: 'begin_mutation', id: 'a' }]],
  [{ type: 'end_mutation', id: 'a' }, []],
  [{ type: 'refresh' }, [{ type: 'refresh' }]],
  [{ type: 'refreshed' }, []],
  [{ type: 'list' }, []],
  [{ type: 'select_tab', tab: 'all' }, []],
  [{ type: 'close_detail', pane: { phase: 'detail', id: 'a' } }, [{ type: 'open_detail', id: 'a' }]],
])('%j changes nothing after %j', (action, before) => expect(open(...before).send(action)).toBe(false))

test('an unfinished sentence is restored once, and does not replace what the user has typed since', () => {
  const draft = 'Call Ada'
  const store = open(loaded({ draft }))
  expect(store.read().composer).toEqual({ phase: 'editing', text: draft })
  store.send(input('Buy'))
  // The first snapshot ended the "unrestored" phase, so the same draft arriving again must not
  // overwrite "Buy".
  store.send(loaded({ draft }))
  expect(store.read().composer).toEqual({ phase: 'editing', text: 'Buy' })
  store.send(loaded({ todos: [sampleTodo({ id: 'b' })] }))
  expect(store.read().composer).toEqual({ phase: 'editing', text: 'Buy' })

  store.send({ type: 'submit' })
  store.send({ type: 'begin_mutation', id: 'a' })
  // Detaching in the middle of a submission makes the composer "unrestored", so the next snapshot
  // decides what the field shows. Running mutations are forgotten too, or their to-dos would stay
  // marked as updating.
  store.send({ type: 'detach' })
  expect(store.read()).toMatchObject({ composer: { phase: 'unrestored' }, mutatingIds: new Map() })
})

test('a restored sentence disappears when its to-dos arrive, and stays when there are none', () => {
  // The added space shows that the text is trimmed before it is compared with the restored draft.
  const comeBack = () => open(loaded({ draft: 'Call Ada' }), input('Call Ada '))
  const arrived = comeBack()
  arrived.send(loaded({ todos: [sampleTodo({ id: 'a' }), sampleTodo({ id: 'b' })] }))
  expect(arrived.read().composer).toEqual({ phase: 'editing', text: '' })
  // The list still holds only "a", so nothing was made from the sentence and the user must not
  // lose it.
  const fruitless = comeBack()
  fruitless.send(loaded())
  expect(fruitless.read().composer).toEqual({ phase: 'editing', text: 'Call Ada ' })
})

// A new to-do is open, so the "done" tab would hide it. The "active" tab shows it already and
// stays selected.
test('after a to-do was created, a tab is selected that shows it', () => {
  const submitOn = (tab: 'active' | 'done') =>
    open({ type: 'select_tab', tab }, input('Call Ada'), { type: 'submit' }, { type: 'created' }).read()
  expect(submitOn('done')).toMatchObject({ tab: 'all', composer: { phase: 'editing', text: '' } })
  expect(submitOn('active').tab).toBe('active')
})

test('when a to-do is gone, its details close and the state of its subtasks is forgotten', () => {
  // Nothing is stored for "a" yet, so the toggle starts from the default "expanded" and stores
  // "collapsed".
  const toggle = { type: 'toggle_disclosure', id: 'a', defaultState: 'expanded' } as const
  const store = open(loaded(), toggle, { type: 'open_detail', id: 'a' })
  const { disclosures } = store.read()
  expect(disclosures).toEqual(new Map([['a', 'collapsed']]))
  store.send(loaded())
  expect(store.read()).toMatchObject({ pane: { phase: 'detail', id: 'a' } })
  // `toBe` checks identity: while no entry has to be dropped, the same map is kept rather than
  // copied.
  expect(store.read().disclosures).toBe(disclosures)
  store.send(loaded({ todos: [] }))
  expect(store.read()).toMatchObject({ pane: { phase: 'list' }, disclosures: new Map() })
})

test('selecting the current tab closes the details, and a replaced pane can’t close its successor', () => {
  const store = open(loaded(), { type: 'open_detail', id: 'a' })
  const { pane } = store.read()
  expect(store.send({ type: 'close_detail', pane })).toBe(true)
  store.send({ type: 'open_detail', id: 'a' })
  // Both panes show "a", but opening the details again made a new object. Panes are compared by
  // identity, so the old one no longer matches.
  expect(store.send({ type: 'close_detail', pane })).toBe(false)
  expect(store.send({ type: 'select_tab', tab: 'all' })).toBe(true)
  expect(store.read().pane).toEqual({ phase: 'list' })
})

// Each emoji takes two UTF-16 units, so three of them have a `length` of 6 and would wrongly
// exceed the limit. The spaces around them don't count either.
test.each([
  ['', 'shortcut'],
  [' 😀😀😀 ', 'ready'],
  ['😀😀😀😀', 'too_long'],
])('with a limit of three characters "%s" is %s', (text, status) => {
  expect(composerStatus({ phase: 'editing', text }, 3)).toBe(status)
})

const conflict = { local: sampleTodo(), intent: 'update', remote: { kind: 'missing' } } as const
/**
 * A failed page can still hold data from an earlier load, and the badge takes conflicts and the
 * offline status from it.
 */
const page = (phase: 'loaded' | 'failed', members: Partial<HelpDoSnapshot>): TodoPageData => ({
  phase,
  data: sampleTodos(members),
})
// The rows follow the priority of the badge. In the third, the page has failed and is offline, yet
// the conflict wins because it is checked first. In the fifth, the error hides the two pending
// changes.
test.each<[object, TodoPageData, ('idle' | 'refreshing')?]>([
  [{ phase: 'syncing' }, { phase: 'loading' }],
  [{ phase: 'syncing' }, page('loaded', { conflicts: [conflict] }), 'refreshing'],
  [{ phase: 'conflict', count: 1 }, page('failed', { status: 'offline', conflicts: [conflict] })],
  [{ phase: 'offline', pending: 2 }, page('failed', { status: 'offline', pending: 2 })],
  [{ phase: 'error' }, page('failed', { pending: 2 })],
  [{ phase: 'error' }, page('loaded', { status: 'error', pending: 2 })],
  [{ phase: 'pending', count: 2 }, page('loaded', { pending: 2 })],
  [{ phase: 'synced' }, page('loaded', {})],
])('the badge for the synchronisation is %j', (badge, data, refresh = 'idle') =>
  expect(helpDoSyncBadge(data, refresh)).toEqual(badge),
)
