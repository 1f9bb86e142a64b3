// The to-do page with the real store. The service is simulated: it makes to-dos and accepts uploads.
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type HelpDoCommand,
  type HelpDoCommandResult,
  type HelpDoPlan,
  helpDoCommandSchema,
} from '#shared/todo/records'
import { SourcePage } from '../../../test/support/source-page'
import { openInMemoryDatabase } from '../../main/database/connection'
import { HelpDoTodoStore } from '../../main/todo/todo-store'

const EMAIL = 'ada@example.com'
/**
 * The tests share this database, the store and one page, and they run in order: each starts from
 * the to-dos that the earlier ones left. "Call Bob" from the first test, for example, is edited,
 * renamed and deleted further down, so a test can't be moved or run alone.
 */
const db = openInMemoryDatabase()
const store = new HelpDoTodoStore(() => db)
/**
 * Holds each command the page has sent since the start and is never emptied. Expected counts are
 * therefore totals over the tests so far, not per test.
 */
const commands: HelpDoCommand[] = []
const commandsOf = (kind: HelpDoCommand['kind']) => commands.filter(command => command.kind === kind)

/** Makes one to-do from each part of a sentence, but none from "hello". */
function plan(sentence: string): HelpDoPlan {
  // "Call Bob, buy milk and write to Eve" gives three titles, and "hello" alone gives none.
  const titles = sentence.split(/, | and /).filter(title => title !== 'hello')
  return {
    actions: titles.map(title => ({ type: 'create_todo', title, notes: '[AI generated]', remind_at: null })),
  }
}

function run(email: string, command: HelpDoCommand): HelpDoCommandResult {
  // Turns the store's yes or no into the result a command returns; a refused change is reported as
  // a conflict.
  const done = (isDone: boolean): HelpDoCommandResult =>
    isDone ? { ok: true } : { ok: false, reason: 'conflict' }
  switch (command.kind) {
    case 'infer': {
      // Gives either "busy" or a value that applyPlan needs below, so a sentence has to be begun
      // before its plan can be applied.
      const running = store.accounts.begin(email, command.text)
      if (running === 'busy') return { ok: false, reason: 'busy' }
      const made = plan(command.text)
      store.applyPlan(email, running, made)
      // A sentence without a to-do still succeeds, with created at 0. The page then shows "No
      // to-do found" instead of a failure.
      return { ok: true, created: made.actions.length }
    }
    case 'update':
    case 'delete':
      return done(store.change(email, command))
    case 'resolve':
      return done(store.resolve(email, command))
    default:
      // Plays the service during a sync: it claims the upload of each pending to-do and accepts it
      // with version and seq raised by one, which takes the badge from PENDING to SYNCED.
      for (const { todo } of store.pending(email)) {
        const request = store.claimUpload(email, todo.id)!
        store.acknowledge(email, request, { ...request.todo, version: todo.version + 1, seq: todo.seq + 1 })
      }
      return { ok: true }
  }
}

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/todo.tsx'))
  // The page's line to the store. A state request gets a snapshot; anything else must first pass
  // the real command schema. Parsing comes before recording, so a malformed command throws and
  // isn't counted.
  await page.expose('askMain', (method: string, email: string, sent: unknown) => {
    if (method === 'state') return store.snapshot(email, 'ready')
    const command = helpDoCommandSchema.parse(sent)
    commands.push(command)
    return run(email, command)
  })
  await page.call('show', { email: EMAIL })
})
afterAll(async () => {
  // The page is undefined if opening it failed in beforeAll, and the database must still be closed
  // then.
  await page?.close()
  db.close()
})

const press = (name: string) => page.call('press', name)
const read = (selector: string) => page.call('read', selector)
/**
 * Retries until the page matches, because it updates some time after a key or a click. A plain
 * read is enough only once something else has been awaited that shows the update has arrived.
 */
const seen = (selector: string) => expect.poll(() => read(selector))
/**
 * Finds a to-do by its exact current title, so a renamed one has to be looked up by its new name.
 */
const stored = (title: string) => store.snapshot(EMAIL, 'ready').todos.find(todo => todo.title === title)!
const TITLES = '.todo-row__title'
const TABS = '[role=tab]'
const BADGE = '[aria-label="Sync to-dos"]'
const lastToast = async () => ((await page.call('readToasts')) as string[]).at(-1)

async function write(field: string, text: string) {
  await page.call('focus', field)
  await page.type(text)
}

test('a sentence becomes to-dos, once, however often Enter is pressed', async () => {
  await seen(BADGE).toEqual(['SYNCED'])
  await expect.poll(() => page.hear()).toBe('textbox What’s next?')
  await page.type('Call Bob, buy milk and write to Eve')
  // The second Enter comes right after the first. The count of infer commands below shows that it
  // sent nothing.
  await page.press('Enter', 'Enter')
  await seen(TITLES).toHaveLength(3)
  await expect.poll(lastToast).toBe('Added 3 to-dos')
  await seen(BADGE).toEqual(['PENDING'])
  expect(await read(TABS)).toEqual(['All 3', 'In progress 3', 'Done'])
  expect(commandsOf('infer')).toHaveLength(1)
  await expect.poll(() => page.hear()).toBe('textbox What’s next?')
  await press('Sync to-dos')
  await seen(BADGE).toEqual(['SYNCED'])
})

test('a sentence without a to-do stays in the field, so that the user can change it', async () => {
  await page.type('hello')
  await page.press('Enter')
  await expect.poll(lastToast).toBe('No to-do found. Try naming one thing to do.')
  await expect.poll(() => page.hear()).toBe('textbox What’s next? hello')
})

test('two quick clicks complete a to-do only once, and it moves to the completed ones', async () => {
  await page.call('pressTwice', 'Complete buy milk')
  await seen('.todo-row[data-state=done] .todo-row__title').toEqual(['buy milk'])
  // Counts the updates since the first test. None was sent before, so 1 means that the second
  // click was dropped.
  expect(commandsOf('update')).toHaveLength(1)
  expect(stored('buy milk').state).toBe('done')
})

test('details are edited together; subtasks are ticked in the list', async () => {
  // The button's text is the title "Call Bob" directly followed by the badge "By AI", which comes
  // from the "[AI generated]" line in the notes.
  await press('Call BobBy AI')
  await expect.poll(() => page.hear()).toBe('textbox Name Call Bob')
  await write('Add a subtask', 'Find his number')
  await page.press('Enter')
  // No Enter follows here: text left in the subtask field has to become a subtask on saving. That
  // is why "Ask Eve" ends up below the note, which was typed after it.
  await write('Add a subtask', 'Ask Eve')
  await write('Notes', 'He is in Rome')
  await press('Mark as important')
  await page.call('fill', 'Reminder', '2099-07-01T08:30')
  await press('Save changes')
  await seen('.todo-detail').toEqual([])
  expect(stored('Call Bob')).toMatchObject({
    notes: '[AI generated]\n- [ ] Find his number\nHe is in Rome\n- [ ] Ask Eve',
    is_important: true,
    remind_at: new Date(2099, 6, 1, 8, 30).toISOString(),
  })
  expect(await read('.todo-schedule')).toEqual(['Jul 1'])
  await press('Complete Find his number')
  await seen('.todo-row__disclosure').toEqual(['1/2 done'])
  expect(stored('Call Bob').notes).toContain('- [x] Find his number')
})

test('saving does not overwrite a change that was made elsewhere meanwhile', async () => {
  await press('Call BobBy AI')
  await write('Name', 'Visit Bob')
  const before = commands.length
  const { local_revision, ...todo } = stored('Call Bob')
  // Changes the store directly, past the page, so this update isn't in the list of commands. The
  // page learns of it only through tellChange.
  store.change(EMAIL, { kind: 'update', ...todo, local_revision, changes: { title: 'Write to Bob' } })
  await page.call('tellChange')
  await seen('.todo-detail button').toContain('Load the latest version')
  await press('Save changes')
  await expect.poll(lastToast).toBe('This to-do has changed. Have a look at the latest version.')
  // The pane notices the conflict itself and sends nothing.
  expect(commands).toHaveLength(before)
  await press('Load the latest version')
  await expect.poll(() => page.call('readField', 'Name')).toBe('Write to Bob')
})

test('a line that becomes a subtask stays in the notes until the field loses the focus', async () => {
  await write('Notes', '')
  // Typed letter by letter, so that the notes are parsed again after each one, also at the moment
  // when the line first counts as a subtask.
  for (const letter of '- [ ] Pay') await page.type(letter)
  await page.call('dictate', true)
  // During a dictation Escape must leave the pane open, with the text still in the field.
  await page.press('Escape')
  expect(await page.call('readField', 'Notes')).toBe('- [ ] Pay')
  await page.call('dictate', false)
  await page.call('focus', 'Name')
  expect(await page.call('readField', 'Notes')).toBe('')
  expect(await read('.todo-detail li')).toContain('Pay')
})

test('a to-do is deleted only after a confirmation, for which holding the key is not enough', async () => {
  await press('Delete to-do')
  await press('Cancel')
  await page.call('focus', 'Delete to-do')
  // The first keydown asks the question; the repeated ones must not answer it.
  await page.hold('Enter')
  expect(commandsOf('delete')).toEqual([])
  await press('Yes, delete')
  await seen('.todo-detail').toEqual([])
  // The open to-do comes first, then the completed one.
  await seen(TITLES).toEqual(['write to Eve', 'buy milk'])
})

// A Latin letter counts by what it writes, wherever its key is. For other letters, such as the
// Cyrillic one, the position of the key counts.
test.each([
  ['k', 'KeyK'],
  ['л', 'KeyK'],
  ['k', 'KeyV'],
])('Ctrl+K focuses the composer on a keyboard that writes %s with its key %s', async (key, code) => {
  await page.call('focus', 'Sync to-dos')
  await page.call('pressShortcut', key, code)
  expect(await page.hear()).toContain('What’s next?')
})

test('the user chooses between two conflicting versions', async () => {
  const { local_revision, ...todo } = stored('write to Eve')
  store.change(EMAIL, { kind: 'update', ...todo, local_revision, changes: { title: 'Write to Eve today' } })
  const remote = { ...todo, title: 'Write to Eve tomorrow', version: 9, seq: 9 }
  // The local change has to be made before this, since only a pending to-do has an upload to
  // claim. The service then answers the claimed upload with a different record.
  store.conflict(EMAIL, store.claimUpload(EMAIL, todo.id)!, { kind: 'record', todo: remote }, true)
  await page.call('tellChange')
  await seen(BADGE).toEqual(['CONFLICT'])
  expect(await read('.todo-conflict__version')).toEqual([
    'This device · Write to Eve today · [AI generated]',
    'Cloud · Write to Eve tomorrow · [AI generated]',
  ])
  await press('Use the cloud’s')
  await seen('.todo-conflict').toEqual([])
  await seen(TITLES).toContain('Write to Eve tomorrow')
})

test('the next user sees nothing of the previous user’s to-dos', async () => {
  await page.call('show', { email: 'eve@example.com' })
  await seen('.list-screen__empty').toEqual(['Nothing to do'])
  // The second test left "hello" in the composer. An empty field shows that the new user got a
  // fresh page state.
  expect(await page.call('readField', 'What’s next?')).toBe('')
})
