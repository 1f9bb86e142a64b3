/*
 * Tests the editor of one to-do by sending actions to a real store and reading the draft that
 * results. The central question is what happens when the same to-do changes elsewhere: which edits
 * can still be saved, which are merged and which conflict. The later tests cover subtasks,
 * reminders and the phases of saving and deleting.
 */
import { expect, test } from 'vitest'
import type { LocalTodo } from '#shared/todo/records'
import { createReducerStore } from '../base/useReducerStore'
import {
  checkTodoEditConflicts,
  createTodoDetailState,
  effectiveDraftValues,
  type TodoDetailAction,
  todoDetailReducer,
  toLocalDateTimeInput,
} from './detail-editor'
import { sampleTodo } from './testing/sample-todos'

const todo = sampleTodo({ title: 'Call Ada', notes: '- [ ] Find her number\nShe is in Rome' })
const changed = (fields: Partial<LocalTodo>) => ({ ...todo, local_revision: 2, ...fields })

/**
 * Returns the store rather than its state, so that a test can send further actions and check
 * whether they changed anything.
 */
function edit(...actions: TodoDetailAction[]) {
  const store = createReducerStore(createTodoDetailState(todo), todoDetailReducer)
  for (const action of actions) store.send(action)
  return store
}
const title = (value: string) => ({ type: 'edit', field: 'title', value }) as const

// The phrase names what changed elsewhere. An identical change leaves nothing to save, hence the
// empty `changes`; only a different value in the same field is a conflict.
test.each<[string, Partial<LocalTodo>, object]>([
  ['nothing', {}, { phase: 'ready', changes: { title: 'Visit Ada' } }],
  ['another field', { notes: '' }, { phase: 'ready', changes: { title: 'Visit Ada' } }],
  ['the same field alike', { title: 'Visit Ada' }, { phase: 'ready', changes: {} }],
  ['the same field otherwise', { title: 'Write to Ada' }, { phase: 'conflict' }],
])('a title is edited while %s was changed elsewhere', (_, fields, check) => {
  const latest = changed(fields)
  // Runs each case without and with the latest copy received. The results must agree, because an
  // edit keeps the to-do it started from even when the base of the draft is replaced.
  for (const received of [[], [{ type: 'received', todo: latest } as const]]) {
    const { draft } = edit(title(' Visit Ada '), ...received).read()
    expect(checkTodoEditConflicts(draft, latest)).toEqual(check)
  }
})

// The last column holds the merged notes, or `null` where merging fails. In the first row the tick
// from elsewhere and the new second line both survive.
test.each([
  ['a subtask was ticked', '- [x] Find her number\nShe is in Rome', '- [x] Find her number\nBack on Monday'],
  ['the title was changed', todo.notes, '- [ ] Find her number\nBack on Monday'],
  ['the text was rewritten too', '- [ ] Find her number\nBack on Friday', null],
])('the text of the notes is edited while %s', (_, notes, saved) => {
  const latest = changed({ title: 'Visit Ada', notes })
  const value = '- [ ] Find her number\nBack on Monday'
  const { draft } = edit({ type: 'edit', field: 'notes', value }, { type: 'received', todo: latest }).read()
  expect(checkTodoEditConflicts(draft, latest)).toEqual(
    saved ? { phase: 'ready', changes: { notes: saved } } : { phase: 'conflict' },
  )
  // When merging fails, the user's own text must stay in the draft, not be replaced by the
  // received notes.
  expect(effectiveDraftValues(draft).notes).toBe(saved ?? value)
})

test('an edit that restores the original value does not count', () => {
  const store = edit(title('Visit Ada'), title('Call Ada'))
  expect(store.read().draft.phase).toBe('clean')
  // Typing a title that the to-do has meanwhile got elsewhere leaves no unsaved change, either.
  store.send(title('Visit Ada'))
  // The base now has the title "Write to Ada" while the edit still remembers "Call Ada". Typing
  // either of them drops the edit.
  store.send({ type: 'received', todo: changed({ title: 'Write to Ada' }) })
  store.send(title('Write to Ada'))
  expect(store.read().draft.phase).toBe('clean')
})

test('a reminder is entered in local time and saved in UTC', () => {
  // Months count from 0, so 6 is July. Building the time from local parts lets the test pass in
  // any time zone.
  const time = new Date(2026, 6, 1, 8, 30).toISOString()
  expect(toLocalDateTimeInput(time)).toBe('2026-07-01T08:30')
  const check = (value: string, latest = todo) =>
    checkTodoEditConflicts(edit({ type: 'edit', field: 'reminder', value }).read().draft, latest)
  expect(check('2026-07-01T08:30')).toEqual({ phase: 'ready', changes: { remind_at: time } })
  // Month 99 gives an invalid date, which must block saving. Treating it like an empty field would
  // remove the reminder.
  expect(check('2026-99-01T08:30')).toEqual({ phase: 'invalid_reminder' })
})

test('subtasks are edited as lines of the notes', () => {
  const store = edit(
    { type: 'subtask_input', value: ' Buy a card ' },
    { type: 'add_subtask' },
    { type: 'toggle_subtask', lineIndex: 2 },
    { type: 'remove_subtask', lineIndex: 0 },
  )
  expect(effectiveDraftValues(store.read().draft).notes).toBe('She is in Rome\n- [x] Buy a card')
  expect(store.read()).toMatchObject({ subtaskInput: '' })
  expect(store.send({ type: 'toggle_subtask', lineIndex: 0 })).toBe(false)
  expect(store.send({ type: 'add_subtask' })).toBe(false)
})

const received = { type: 'received', todo: changed({ notes: '' }) } as const
// A received copy closes the question about deletion only if its revision is new, and it can't
// stop a deletion that has begun. While saving, further edits, deletion and reloading are ignored.
test.each<[TodoDetailAction[], string]>([
  [[{ type: 'delete' }], 'confirm_delete'],
  [[{ type: 'delete' }, { type: 'cancel_delete' }], 'editing'],
  [[{ type: 'delete' }, received], 'editing'],
  [[{ type: 'delete' }, { type: 'received', todo }], 'confirm_delete'],
  [[{ type: 'delete' }, { type: 'delete' }], 'deleting'],
  [[{ type: 'delete' }, { type: 'delete' }, received], 'deleting'],
  [[{ type: 'delete' }, { type: 'delete' }, { type: 'failed' }], 'confirm_delete'],
  [[{ type: 'save' }], 'saving'],
  [[{ type: 'save' }, { type: 'delete' }, title('Late'), { type: 'reload', todo }], 'saving'],
  [[{ type: 'save' }, { type: 'failed' }], 'editing'],
])('%j leads to "%s", and what was edited stays', (actions, phase) => {
  const { draft, ...state } = edit(title('Visit Ada'), ...actions).read()
  expect(state.phase).toBe(phase)
  expect(effectiveDraftValues(draft).title).toBe('Visit Ada')
})

test('the user can discard their edits and load the latest version', () => {
  const latest = changed({ title: 'Write to Ada' })
  const { draft } = edit(title('Visit Ada'), { type: 'reload', todo: latest }).read()
  expect(draft).toEqual({ phase: 'clean', base: latest })
})
