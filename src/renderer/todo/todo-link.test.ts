/*
 * Tests the link between the to-do page and the main process with a real store and a fake API. The
 * fake leaves each promise pending until the test resolves or rejects it, so a test decides the
 * order of the answers. Attaching starts a read and a synchronisation at once, so `reads[0]` and
 * `commands[0]` already exist when `openPage` returns.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { HelpDoCommandResult, HelpDoSnapshot } from '#shared/todo/records'
import { createReducerStore } from '../base/useReducerStore'
import { createHelpDoPageState, helpDoPageReducer, pageDataOf } from './page-state'
import { sampleTodos } from './testing/sample-todos'
import { TodoLink } from './todo-link'

// The link logs failed requests, so the rejected synchronisation below would otherwise clutter the
// test output.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

/** Collects requests, which the test answers later. */
class Requests<Answer> {
  readonly waiting: { resolve: (answer: Answer) => void; reject: (error: Error) => void }[] = []
  /**
   * The promise executor runs synchronously: a request is in `waiting` as soon as `ask` returns,
   * and its index is its place in the order of calls.
   */
  ask = () => new Promise<Answer>((resolve, reject) => this.waiting.push({ resolve, reject }))
}

/** A page whose requests wait until the test answers them. */
function openPage() {
  const reads = new Requests<HelpDoSnapshot>()
  const commands = new Requests<HelpDoCommandResult>()
  let tellChange = () => {}
  const store = createReducerStore(createHelpDoPageState(), helpDoPageReducer)
  const api = {
    helpDoState: reads.ask,
    helpDoCommand: commands.ask,
    onHelpDoChanged(listener: (payload: undefined) => void) {
      tellChange = () => listener(undefined)
      return () => {}
    },
  }
  const link = new TodoLink(api, 'ada@example.com', store)
  const detach = link.attach()
  return {
    link,
    detach,
    store,
    reads: reads.waiting,
    commands: commands.waiting,
    // Looks the variable up at each call, because attaching again replaces the listener.
    tellChange: () => tellChange(),
  }
}
/**
 * `setImmediate` fires after the queued promise callbacks, so the link has handled an answer once
 * this resolves.
 */
const settle = () => new Promise(resolve => setImmediate(resolve))

test('of two reads the later one is shown, whichever is answered first', async () => {
  const { store, reads, tellChange } = openPage()
  // Starts `reads[1]` while `reads[0]` from attaching is still open. The newer answer, 2, arrives
  // first; the older one, 1, then belongs to read 1 of 2 and is dropped.
  tellChange()
  reads[1]!.resolve(sampleTodos({ pending: 2 }))
  await settle()
  reads[0]!.resolve(sampleTodos({ pending: 1 }))
  await settle()
  expect(pageDataOf(store.read().page)?.pending).toBe(2)
})

test('answers that arrive after the page was hidden are ignored, even when it is shown again', async () => {
  const { link, detach, store, reads, commands } = openPage()
  const done = link.run({ kind: 'infer', text: 'Call Ada' })
  detach()
  link.attach()
  const before = store.read()
  reads[0]!.resolve(sampleTodos())
  // These two are the synchronisation from the first attach and the 'infer' command. What the
  // second attach asked for stays unanswered, so `refresh` remains 'refreshing'.
  for (const command of commands.slice(0, 2)) command.resolve({ ok: true, created: 1 })
  expect(await done).toBeNull()
  expect(store.read()).toBe(before)
  expect(before.refresh).toBe('refreshing')
})

test('a synchronisation also ends when it fails, and only one runs at a time', async () => {
  const { link, store, commands, reads } = openPage()
  // Attaching has already begun a synchronisation, so the store turns this one down and no second
  // command is sent.
  await link.sync()
  expect(commands).toHaveLength(1)
  reads[0]!.resolve(sampleTodos({ pending: 1 }))
  await settle()
  commands[0]!.reject(new Error('gone'))
  await settle()
  // The failure changes the phase but keeps the data of the earlier read, and `refresh` still
  // returns to 'idle'.
  expect(store.read()).toMatchObject({ refresh: 'idle', page: { phase: 'failed', data: { pending: 1 } } })
})

test('a command fails when the main process has no to-dos', async () => {
  const store = createReducerStore(createHelpDoPageState(), helpDoPageReducer)
  // Without `helpDoCommand` the optional call gives `undefined`, which the link turns into a
  // failure. It must be attached, or `run` would resolve to `null` instead.
  const link = new TodoLink({}, 'ada@example.com', store)
  link.attach()
  expect(await link.run({ kind: 'sync' })).toEqual({ ok: false, reason: 'failed' })
})
