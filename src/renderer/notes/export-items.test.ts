import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, 'export-items.ts'))
})
afterAll(() => page?.close())

test('all notes are exported as Markdown and named after their first line, except for empty and deleted ones', async () => {
  const file = { id: '1', fileName: 'a b.pdf', filePath: '/1.pdf' }
  const card =
    '<div class="note-att-card" data-att-id="1" data-att-session="n" data-file-name="a b.pdf"></div>'
  const notes = [
    { sessionId: 'titled', finalText: `<h1>${'😀'.repeat(40)}</h1><p><strong>b</strong></p>` },
    { sessionId: 'empty', finalText: '<p></p>' },
    { sessionId: 'deleted', finalText: '<p>c</p>', deletedAt: '2026-01-01T00:00:00Z' },
    { sessionId: 'file', finalText: card, attachments: [file] },
  ].map(note => ({ rawText: '', attachments: [], ...note }))
  expect(await page.call('buildAllNotesExportItems', notes)).toEqual([
    { sessionId: 'titled', markdown: `# ${'😀'.repeat(40)}\n\n**b**`, titleHint: '😀'.repeat(30) },
    { sessionId: 'file', markdown: '[附件: a b.pdf](<./assets/a b.pdf>)' },
  ])
})
