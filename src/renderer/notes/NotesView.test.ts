import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { noteEntrySchema } from '#shared/notes/records'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/main-window.tsx'))
  await page.call('show', withNotes('Bread'), { 'nuv:search-notes': { sessionIds: ['Cheese'] } })
})
afterAll(() => page?.close())

const note = (title: string) =>
  noteEntrySchema.parse({
    sessionId: title,
    createdAt: '2026-01-01T10:00:00.000Z',
    rawText: '',
    finalText: `<h1>${title}</h1><p>text of ${title}</p>`,
  })
const withNotes = (...titles: string[]) =>
  stampSnapshotRevision(
    sampleSnapshot({ uiLocale: { systemLocale: 'en', resolved: 'en' }, notes: titles.map(note) }),
  )
const broadcast = (...titles: string[]) => page.call('tell', 'nuv:snapshot', withNotes(...titles))
const heading = () => page.call('readHeading')

test('a note that another window opens is shown once it has arrived', async () => {
  await expect.poll(heading).toBe('Notes')
  await page.call('tell', 'nuv:open-note', 'Butter')
  await broadcast('Bread', 'Milk')
  expect(await heading()).toBe('Notes')
  await broadcast('Bread', 'Milk', 'Butter')
  await expect.poll(heading).toBe('Butter')
})

test('the list returns when the open note is closed or deleted, with the focus on a row', async () => {
  await page.press('Escape')
  await expect.poll(() => page.hear()).toMatch(/^button Butter/)
  await page.press('ArrowUp', 'Enter')
  await expect.poll(heading).not.toBe('Notes')
  await broadcast('Butter')
  await expect.poll(heading).toBe('Notes')
  await expect.poll(() => page.hear()).toMatch(/^button Butter/)
})

test('a search right after a start waits for the notes that have not arrived', async () => {
  await page.click('input[type=search]')
  await page.type('Cheese')
  await expect.poll(() => page.call('readPage')).toContain('Loading')
  await broadcast('Bread', 'Cheese')
  await expect.poll(() => page.call('readPage')).toContain('text of Cheese')
})

const showTea = (finalText: string, noteEditorMode: 'source' | 'wysiwyg' = 'source', title = 'Tea') => {
  const snapshot = withNotes()
  const settings = { ...snapshot.settings, noteEditorMode }
  const notes = [{ ...note(title), rawText: title, finalText }]
  return page.call('tell', 'nuv:snapshot', stampSnapshotRevision({ ...snapshot, settings, notes }))
}
const lastSaved = async () => ((await page.call('wasSent', 'nuv:update-note-text')) as unknown[]).at(-1)

test('a dictated note whose Markdown is deleted stays empty until its text is restored elsewhere', async () => {
  await showTea('<p>Tea</p>')
  await page.call('tell', 'nuv:open-note', 'Tea')
  await expect.poll(() => page.hear()).toMatch(/Tea$/)
  await page.press('ArrowRight', 'ArrowRight', 'ArrowRight', 'Backspace', 'Backspace', 'Backspace')
  await expect.poll(lastSaved).toEqual([{ sessionId: 'Tea', finalText: '<p></p>' }])
  await showTea('<p></p>')
  await expect.poll(() => page.hear()).not.toMatch(/Tea$/)
  await showTea('<p>Tea</p>')
  await expect.poll(() => page.hear()).toMatch(/Tea$/)
})

test('Markdown stays as the user wrote it when older texts of the note arrive late', async () => {
  await page.type('!')
  await expect.poll(lastSaved).toEqual([{ sessionId: 'Tea', finalText: '<p>Tea!</p>' }])
  await page.press('Backspace', 'Enter')
  await expect.poll(lastSaved).toEqual([{ sessionId: 'Tea', finalText: '<p>Tea</p>' }])
  await showTea('<p>Tea!</p>')
  await showTea('<p>Tea</p>')
  await page.type('Milk')
  expect(await page.hear()).toMatch(/Tea\s+Milk$/)
})

test('a picture that is copied into a note while its Markdown is edited takes no typed words away', async () => {
  const picture = (src: string) => `<img class="note-att-image" src="nuv-note-attachment://${src}">`
  await showTea(`<p>Tea</p>${picture('other/a.png')}<p>end</p>`)
  await expect.poll(() => page.hear()).toMatch(/end$/)
  await page.type('The last words. ')
  await page.call('setPictureAddress', 'nuv-note-attachment://Tea/b.png')
  await showTea(`<p>Tea</p>${picture('other/a.png')}<p>end</p>`, 'wysiwyg')
  await expect.poll(lastSaved).toMatchObject([{ finalText: expect.stringContaining('The last words.') }])
  await expect.poll(lastSaved).toMatchObject([{ finalText: expect.stringContaining('Tea/b.png') }])
})

test('in Markdown, a change from elsewhere waits until a word is composed, and can be undone', async () => {
  const showRice = (finalText: string) => showTea(finalText, 'source', 'Rice')
  await showRice('<p>Rice</p><p>end</p>')
  await page.call('tell', 'nuv:open-note', 'Rice')
  await expect.poll(() => page.hear()).toMatch(/Rice\s+end$/)
  await page.type('你')
  await page.compose('hao')
  await showRice('<h1>News</h1><p>Rice</p><p>end</p>')
  await page.compose('hao a')
  await page.type('好啊')
  await expect.poll(() => page.hear()).toMatch(/# News\s+Rice你好啊\s+end$/)
  await page.call('undo')
  expect(await page.hear()).toMatch(/Source Rice你好啊\s+end$/)
})

test('a blank typed last in Markdown and a change that arrives from elsewhere are both kept', async () => {
  const showBeans = (finalText: string) => showTea(finalText, 'source', 'Beans')
  await showBeans('<p>one</p><p>two</p>')
  await page.call('tell', 'nuv:open-note', 'Beans')
  await expect.poll(() => page.hear()).toMatch(/one\s+two$/)
  await page.type(' ')
  await showBeans('<p>one</p><p>two</p><p>three</p>')
  await expect.poll(() => page.hear()).toMatch(/two\s+three$/)
  await page.type('more')
  await expect
    .poll(lastSaved)
    .toEqual([{ sessionId: 'Beans', finalText: '<p>one more</p><p>two</p><p>three</p>' }])
})
