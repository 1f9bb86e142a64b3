/*
 * Runs the composer and the list of conversations in a real page and checks them by what can be
 * read, heard and pressed there. One page serves all the tests in turn, so each begins with the
 * draft, focus and records that the one before has left. `readDone` hands over what the page has
 * recorded since its last call, which is why a second read gives an empty list.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/agent-composer.tsx'))
})
// If opening has failed, `page` is still undefined, and closing it must not add a second error.
afterAll(() => page?.close())

const press = (name: string) => page.call('press', name)
const read = (selector: string) => page.call('read', selector)
const readDone = () => page.call('readDone')
const FIELD = 'textbox What do you need?'

test('Enter sends the message, except while an input method is composing or an answer is arriving', async () => {
  await expect.poll(() => page.hear()).toBe(FIELD)
  await page.compose('ni hao')
  await page.press('Enter')
  expect(await readDone()).toEqual([])
  await page.type('你好')
  await page.press('Enter')
  expect(await readDone()).toEqual(['你好'])
  // A draft can be written while the answer to the last message arrives. Enter leaves it in the
  // field until the turn is stopped.
  await page.type('and')
  await page.press('Enter')
  expect(await readDone()).toEqual([])
  expect(await page.hear()).toBe(`${FIELD} and`)
  await press('Stop')
  await press('Send')
  expect(await readDone()).toEqual(['and'])
  expect(await page.hear()).toBe(FIELD)
  // The clicked button disappears, so the composer has to move the focus to the field. Send is
  // disabled because the draft is empty.
  await page.click('[aria-label="Stop"]')
  expect(await page.call('isEnabled', 'Send')).toBe(false)
  expect(await page.hear()).toBe(FIELD)
})

test('a long text has the full width and grows up to ten lines; the field is one line high again after sending', async () => {
  const heights = []
  for (const length of [3, 30, 200]) {
    await page.type('word '.repeat(length))
    heights.push(await page.call('heightOfText'))
  }
  // With lines of 20 pixels, these are one, three and ten lines.
  expect(heights).toEqual([20, 60, 200])
  await page.press('Enter')
  await press('Stop')
  await expect.poll(() => page.call('heightOfText')).toBe(20)
  // Takes the long message out of the record, or the next test would find it beside its own.
  await readDone()
})

test('attached files are sent once; a file of another type is refused without removing the others', async () => {
  await page.call('pick', ['a.md', '# A'], ['b.csv', '1,2'])
  await expect.poll(() => read('.agent-composer li')).toEqual(['a.md', 'b.csv'])
  await page.call('pick', ['c.exe', ''])
  await expect
    .poll(() => read('.toast strong'))
    .toContain('Only text, code, Markdown and CSV files can be attached')
  await press('Remove attachment a.md')
  await page.press('Enter')
  // Nothing was typed, so the message starts with a standard request to read the attachments. Only
  // the file that was left is in it.
  expect(await readDone()).toEqual(['请阅读这些附件。\n\n附件：b.csv\n<attachment>\n1,2\n</attachment>'])
  expect(await read('.agent-composer li')).toEqual([])
})

test('a new reasoning effort is shown at once, and the old one returns when saving fails', async () => {
  // Opens the select by the level it shows, so each call needs Low to be the current one. The
  // second call works only after the failed change to Max has been undone.
  const choose = async (level: string) => {
    await press('Low')
    await press(level)
  }
  await choose('Max')
  await expect.poll(() => read('.nuv-select__value')).toEqual(['Low'])
  await choose('High')
  await expect.poll(() => read('.nuv-select__value')).toEqual(['High'])
  expect(await readDone()).toEqual([{ reasoningEffort: 'high' }])
})

test('conversations are found by their title, opened, renamed and deleted', async () => {
  const CARD = '.page-sidebar__card'
  // The title and the date of a card are read as one text, with no space between them.
  expect(await read(CARD)).toEqual(['Trip to RomeMar 5', 'Untitled chatMar 5'])
  await page.call('focusSearch')
  await page.type('ROME')
  await expect.poll(() => read(CARD)).toHaveLength(1)
  await press('Trip')
  expect(await readDone()).toEqual(['open 1'])

  await page.call('openMenu', 'Trip')
  await press('Rename')
  await expect.poll(() => page.hear()).toBe('textbox Chat title Trip to Rome')
  await page.type('To Rome by train')
  await page.press('Enter')
  // The search for "ROME" is still active, and the new title matches it too. After the deletion it
  // leaves no card, though the untitled chat still exists.
  await expect.poll(() => read(CARD)).toEqual(['To Rome by trainMar 5'])

  await page.call('openMenu', 'To Rome')
  await press('Delete')
  await expect.poll(() => read('[role=dialog] h2')).toEqual(['Delete this chat? This can’t be undone.'])
  await page.press('Enter')
  await expect.poll(() => read('.page-sidebar__list')).toEqual(['No matches'])
  // Renaming and deleting, both confirmed with Enter, have neither opened a conversation nor sent
  // a message.
  expect(await readDone()).toEqual([])
})
