/*
 * Drives the sign-in page with key presses alone and compares what a screen reader would announce
 * at each stop. The page opens once with a signed-out snapshot, and the test follows one refused
 * sign-in from the e-mail field to the submit button.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../../test/support/source-page'
import { sampleSnapshot } from '../../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/sign-in.tsx'))
  const auth = { status: 'unauthenticated', email: null, profile: null, profileHydrated: false } as const
  await page.call('show', sampleSnapshot({ auth }))
})
afterAll(() => page?.close())

test('a user signs in by keyboard alone, and a screen reader says where they are', async () => {
  // Polls, because the focus is set in an effect after the page has rendered.
  await expect.poll(() => page.hear()).toBe('textbox E-mail')
  await page.type('mei@example.com')
  await page.press('Tab')
  expect(await page.hear()).toBe('textbox Password')
  await page.type('secret')
  await page.press('Enter')
  await expect.poll(() => page.call('readAlert')).toBe('Wrong e-mail address or password.')
  expect(await page.call('sentRequests')).toEqual([{ email: 'mei@example.com', password: 'secret' }])
  // The request disabled the field, so this shows that the focus came back after the refusal.
  expect(await page.hear()).toContain('textbox Password')

  await page.press('Tab')
  expect(await page.hear()).toBe('button Forgot your password?')
  await page.press('Tab')
  expect(await page.hear()).toBe('button Sign in')
})
