/*
 * Checks in a real page which components draw again after a snapshot. Both tests share one page,
 * so the second starts with the state that the first has left. The expected lists hold only what
 * was drawn since the previous look.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppSnapshot } from '#shared/snapshot/records'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/snapshots.tsx'))
})
// `page` is still undefined if opening it has failed.
afterAll(() => page?.close())

const auth = { ...sampleSnapshot().auth, email: 'ada' }
const note = (sessionId: string, finalText: string) =>
  ({
    sessionId,
    finalText,
    createdAt: '',
    rawText: '',
    attachments: [],
  }) as unknown as AppSnapshot['notes'][0]
const show = (members: Partial<AppSnapshot>) => page.call('show', sampleSnapshot({ auth, ...members }))
const drawn = async () => {
  await page.call('nextFrame')
  return page.call('look')
}

test('a component renders again only when the data that it shows has changed', async () => {
  const notes = [note('a', 'one'), note('b', 'two')]
  await show({ notes })
  await page.call('open', 'a')
  await expect.poll(() => page.call('look')).toEqual(['account ada', 'note one'])

  await show({ notes, partialText: 'Dear' })
  // Note 'a' is a new object with equal contents, and 'b' isn't open, so nothing may be drawn.
  await show({ notes: [note('a', 'one'), note('b', 'three')] })
  expect(await drawn()).toEqual([])
  await show({ notes: [note('a', 'changed'), note('b', 'three')] })
  expect(await drawn()).toEqual(['note changed'])
  // `notes` also turns the text of 'a' from 'changed' back into 'one', so both components draw.
  await show({ notes, auth: { ...auth, email: 'eva' } })
  expect(await drawn()).toEqual(['account eva', 'note one'])
})

test('a component that selects other data shows its newest state, even if its previous data has not changed', async () => {
  await page.call('open', 'a')
  // Takes what has been drawn so far out of the next result.
  await drawn()
  // Only 'b' changes, while 'a' is selected; opening 'b' must not bring back its older text.
  await show({ notes: [note('a', 'one'), note('b', 'newest')] })
  await page.call('open', 'b')
  expect(await drawn()).toContain('note newest')
})
