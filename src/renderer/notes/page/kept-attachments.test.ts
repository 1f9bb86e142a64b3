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
  ['last, in the old order', `${picture}<p>old</p>${card}`, '<h1>new</h1>', `<h1>new</h1>${picture}${card}`],
  ['below its old line', `<p>old</p>${card}<p>odl</p>`, '<p>old</p>', `<p>old</p>${card}`],
  ['but not twice', `<p>old</p>${card}${picture}`, `<p>new</p>${picture}`, `<p>new</p>${card}${picture}`],
  [
    'between the lines that have most of the old words',
    `<p>um this is the first screen</p>${picture}<p>and uh this is the second one</p>${card}<p>bye</p>`,
    '<p>This is the first screen.</p><ul><li>This is the second one.</li></ul><p>Goodbye!</p>',
    `<p>This is the first screen.</p>${picture}<ul><li>This is the second one.</li></ul>${card}<p>Goodbye!</p>`,
  ],
  [
    'above the next line when the one before is gone',
    `<p>嗯，就是说那个</p>${picture}<p>然后这里是登录页面</p>`,
    '<p>概述</p><p>这里是登录页面。</p>',
    `<p>概述</p>${picture}<p>这里是登录页面。</p>`,
  ],
  [
    'below its own of two lines that are alike',
    `<p>So:</p>${picture}<p>So:</p>${card}`,
    '<p>So:</p><p>So:</p>',
    `<p>So:</p>${picture}<p>So:</p>${card}`,
  ],
])(
  'a rewritten note gets back the pictures and files that it lacks, %s',
  async (_, original, rewritten, expected) => {
    expect(await page.call('withAttachmentsOf', original, rewritten)).toBe(expected)
  },
)
