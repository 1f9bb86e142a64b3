/*
 * Drives the replay dialog on a test page through named calls and key presses, and polls the text
 * it shows. Both tests share one page, and the second starts a replay without showing the dialog,
 * so it relies on the first having left it open.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/replay-dialog.tsx'))
})
// `page` is still unset if opening it failed.
afterAll(() => page?.close())

const readDialog = () => page.call('readDialog')
const readRows = () => page.call('readRows')
const start = () => page.call('start')

const heard = (index: number, finalText: string) => {
  const result = { finalText, chars: finalText.length, elapsedMs: 900, closeCode: 1000, asrDoneSeen: true }
  return { index, ok: true, error: null, result }
}
const refused = { index: 1, ok: false, error: 'refused', result: null }

test('each run is shown once, when it ends, and the dialog can’t be closed before the last one', async () => {
  await page.call('show')
  await expect.poll(readDialog).toContain('7 characters')
  await page.call('focusRuns')
  // The count starts at 5, so a 0 typed at the end makes 50, which the field cuts to its maximum
  // of 20.
  await page.press('End')
  await page.type('0')
  await page.press('Enter')
  await start()
  await expect.poll(readDialog).toContain('Running 0/20')
  expect(await page.call('readRequests')).toMatchObject([{ times: 20, expectedText: 'we meet' }])

  // Index 1 is told twice and ahead of index 0, yet the rows must be sorted and free of
  // duplicates.
  for (const run of [refused, heard(0, 'we meet'), refused]) await page.call('tell', run)
  await expect.poll(readRows).toEqual(['179001000✓we meet', '2refused'])
  await page.press('Escape')
  expect(await readDialog()).toContain('Running 2/20')

  // Of the two successful runs, with 7 and 0 characters, one reaches the expected 7, hence 1/2.
  await page.call('end', [refused, heard(2, ''), heard(0, 'we meet')])
  await expect.poll(readRows).toEqual(['179001000✓we meet', '2refused', '309001000✓(empty)'])
  expect(await readDialog()).toContain('2 completed · at least 7 characters: 1/2 (50%)')
})

test('a replay that fails shows the error, and the dialog can be closed again', async () => {
  await start()
  await expect.poll(readDialog).toContain('Waiting for the first result')
  await page.call('fail', 'Sign in first')
  await expect.poll(readDialog).toContain('Error: Sign in first')
  await page.press('Escape')
  await expect.poll(readDialog).toBeNull()
})
