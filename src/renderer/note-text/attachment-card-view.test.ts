import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/attachment-card.ts'))
})
afterAll(() => page?.close())

const card = (id: string, fileName: string, size = '') =>
  `<div class="note-att-card" data-att-id="${id}" data-att-session="note" data-file-name="${fileName}" data-size="${size}"></div>`

test('a card shows the name, size and type of its file, and opens it by mouse and by key', async () => {
  await page.call('show', card('1', 'plan.pdf', '1600000') + card('2', '', '900'))
  expect(await page.call('blocks')).toEqual(['plan.pdf1.5 MB · PDF', '未命名附件900 B'])
  await page.click('.note-att-card__name')
  await page.call('focusCard')
  expect(await page.hear()).toBe('button plan.pdf, 1.5 MB · PDF')
  await page.press('Enter')
  expect(await page.call('whatWasTold')).toEqual(['open note/1', 'open note/1'])
})

test('opening a file that is missing shows an error', async () => {
  await page.call('show', card('lost', 'plan.pdf'))
  await page.click('.note-att-card__name')
  expect(await page.call('whatWasTold')).toEqual(['open note/lost', '打开附件失败: 这个文件已经不在了'])
})

test('the remove button deletes a card, undo restores it, and a read-only note has no such button', async () => {
  await page.call('show', `<p>a</p>${card('1', 'plan.pdf')}<p>b</p>`)
  await page.click('.note-att-card__remove')
  expect(await page.call('blocks')).toEqual(['a', 'b'])
  await page.call('undo')
  expect(await page.call('blocks')).toEqual(['a', 'plan.pdfPDF', 'b'])
  await page.call('show', card('1', 'plan.pdf'), false)
  expect(await page.call('canRemove')).toBe(false)
})

test('Backspace deletes a card that was clicked', async () => {
  await page.call('show', `<p>a</p>${card('1', 'plan.pdf')}<p>b</p>`)
  await page.click('.note-att-card__name')
  await page.press('Backspace')
  expect(await page.call('blocks')).toEqual(['a', 'b'])
})
