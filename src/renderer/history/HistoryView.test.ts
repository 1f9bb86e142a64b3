/*
 * Opens the main window's page with a snapshot of two entries but passes on only the first, then
 * checks what the history screen says while the second is outstanding. A second message delivers
 * the whole list, after which the search result and the button for selecting everything may
 * appear.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { historyEntrySchema } from '#shared/history/records'
import { SnapshotEnvelopeEncoder, stampSnapshotRevision } from '#shared/snapshot/envelope'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

const spoken = (rawText: string, createdAt: string) =>
  historyEntrySchema.parse({
    sessionId: rawText,
    createdAt,
    target: {},
    state: 'done',
    model: '',
    rawText,
    finalText: '',
  })
const snapshot = stampSnapshotRevision(
  sampleSnapshot({
    uiLocale: { systemLocale: 'en', resolved: 'en' },
    history: [
      spoken('buy bread', '2026-01-02T10:00:00.000Z'),
      spoken('call ann', '2026-01-01T10:00:00.000Z'),
    ],
  }),
)
const messages = new SnapshotEnvelopeEncoder()

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/main-window.tsx'))
  await page.call('show', messages.encode(snapshot, { portion: 1 }))
})
afterAll(() => page?.close())

const readPage = () => page.call('readPage')

test('until all entries have arrived, neither "Select all" nor "No matching records" appears', async () => {
  await expect.poll(readPage).toContain('History')
  await page.click('nav .sidebar__entry:nth-of-type(4)')
  await expect.poll(readPage).toContain('buy bread')
  await page.click('.history .list-screen__header button')
  await expect.poll(readPage).toContain('0 selected')
  // Selection mode is already on here, so the label is missing because the list is incomplete, not
  // because the mode is off.
  expect(await readPage()).not.toContain('Select all')
  await page.click('.history input[type=search]')
  await page.type('ann')
  await expect.poll(readPage).toContain('Loading')
  expect(await readPage()).not.toContain('No matching records')

  // Encoded without a portion, so this message brings both entries.
  const rest = messages.encode(stampSnapshotRevision({ ...snapshot }))
  await page.call('tell', 'nuv:snapshot', rest)
  await expect.poll(readPage).toContain('call ann')
  // The search for "ann" still applies, so only one of the two entries counts.
  expect(await readPage()).toContain('Select all (1)')
})
