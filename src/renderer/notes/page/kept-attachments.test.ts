import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, 'kept-attachments.ts'))
})
afterAll(() => page?.close())

const picture = '<img src="nuv-note-attachment://n/a.png" alt="a" class="note-att-image">'
const card = '<div class="note-att-card" data-att-id="b"><span class="note-att-card__name">b.pdf</span></div>'

test.each([
  ['what it lacks, in the old order', `${picture}<p>old</p>${card}`, '<h1>new</h1>', `${picture}${card}`],
  ['it below its old line', `<p>old</p>${card}<p>odl</p>`, '<p>old</p>', card],
  ['nothing twice', `<p>old</p>${card}${picture}`, `<p>new</p>${picture}`, card],
  ['nothing where there was nothing', '<p>old</p>', '<p>new</p>', ''],
])('a rewritten note gets %s', async (_, original, rewritten, added) => {
  expect(await page.call('withAttachmentsOf', original, rewritten)).toBe(rewritten + added)
})
