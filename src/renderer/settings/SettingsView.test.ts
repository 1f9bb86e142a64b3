/*
 * Operates the settings screen with real key presses and clicks on a page that is opened once for
 * the file. The tests share this page and run in order: each starts with the tab, text and focus
 * that the one before left behind. `request` shows the screen with a wanted tab, and `shownTab`
 * tells which one came up.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/settings-view.tsx'))
})
// `page` is still undefined if opening it failed.
afterAll(() => page?.close())

const snapshot = sampleSnapshot()
const request = (tab?: string) => page.call('show', snapshot, tab)
const shownTab = () => page.call('shownTab')

test('the arrow keys move through the tabs and start over at the end, and the focus follows', async () => {
  await request()
  await expect.poll(shownTab).toBe('General')
  await page.call('focusTab')
  const heard = []
  // ArrowUp on the first tab goes to the last, and ArrowDown from there to the first. ArrowRight
  // has no effect in this vertical list, so Account appears twice.
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowRight', 'End', 'Home'] as const) {
    await page.press(key)
    heard.push([await shownTab(), await page.hear()])
  }
  expect(heard).toEqual(
    ['Speech recognition', 'General', 'Account', 'Account', 'Speech recognition', 'General'].map(name => [
      name,
      `tab ${name}`,
    ]),
  )
})

test('text typed in a tab is still there on return, and each tab is shown from its top', async () => {
  // The test before ended with Home, so this types into the General tab.
  await page.call('focusField')
  await page.type('half a th')
  await page.call('scroll')
  await request('speech')
  await expect.poll(shownTab).toBe('Speech recognition')
  expect(await page.call('scrolled')).toBe(0)
  expect(await page.call('fields')).toEqual([''])
  await page.call('focusTab')
  // Goes back by keyboard, without a new request.
  await page.press('Home')
  expect(await page.call('fields')).toEqual(['half a th'])
})

test('the panel shows a focus ring when the keyboard focused it, but not after a click beside its controls', async () => {
  await page.click('.settings__header')
  await page.press('ArrowDown')
  expect(await page.call('frame')).toBe('none')
  await page.call('focusTab')
  // Only the selected tab can be reached with Tab, so the next stop is the panel.
  await page.press('Tab')
  expect(await page.call('frame')).toBe('solid')
})

test('a tab can be requested again, and an unknown one shows the first tab', async () => {
  // The same tab was requested before and then left; the new request must still select it.
  await request('speech')
  await expect.poll(shownTab).toBe('Speech recognition')
  await request('agent-models')
  await expect.poll(shownTab).toBe('General')
})

test('text typed for one account is not shown to the next', async () => {
  await request('account')
  await expect.poll(shownTab).toBe('Account')
  await page.call('focusField')
  await page.type('my secret')
  // Another email changes the key of the account panel, which is then built anew with empty
  // fields.
  await page.call('show', { ...snapshot, auth: { ...snapshot.auth, email: 'eve@example.com' } })
  await expect.poll(() => page.call('fields')).toEqual([''])
})
