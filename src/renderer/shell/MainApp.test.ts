/*
 * Drives the main window in a real page: the tests tell it messages as the main process would,
 * press keys, and read back the text, the focused element and the messages it sent. All tests
 * share one page and run in order, so what one leaves on the screen is there for the next. Each
 * broadcast carries a whole snapshot built from the sample, which resets the members it doesn't
 * name. Most expectations poll, because the page reacts to a message only some time later.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  // `english` is defined further down, which works because this hook runs after the whole module
  // has been evaluated.
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/main-window.tsx'))
  await page.call('show', english())
})
// `page` is still undefined here if opening it failed.
afterAll(() => page?.close())

/**
 * `members` is spread last, so it can replace the locale too. The English locale is what lets the
 * tests look for English texts.
 */
const english = (members: Partial<AppSnapshot> = {}) =>
  stampSnapshotRevision(sampleSnapshot({ uiLocale: { systemLocale: 'en', resolved: 'en' }, ...members }))
const broadcast = (members: Partial<AppSnapshot>) => page.call('tell', 'nuv:snapshot', english(members))
const readPage = () => page.call('readPage')
const { update, settings } = sampleSnapshot()

test("every request to play a sound is answered, even if the sound can't be heard", async () => {
  await expect.poll(readPage).toContain('Press, and speak')
  await page.call('tell', 'nuv:play-recording-sound', { kind: 'start', requestId: 'tone-1' })
  // One message was sent, with one argument that carries the id of the request.
  await expect
    .poll(() => page.call('wasSent', 'nuv:recording-sound-played'))
    .toEqual([[{ requestId: 'tone-1' }]])
})

test('a theme that was changed elsewhere is applied', async () => {
  await broadcast({ settings: { ...settings, theme: 'dark' } })
  await expect.poll(() => page.call('theme')).toBe('dark')
})

test("a required update can't be dismissed, and can be started with the keyboard", async () => {
  await broadcast({ update: { ...update, state: 'available', updateRequired: true } })
  await expect.poll(() => page.hear()).toBe('button Update now')
  // Neither key may move the focus: Escape must not close the overlay, and Tab must not lead to
  // the window behind it.
  await page.press('Escape', 'Tab')
  expect(await page.hear()).toBe('button Update now')
  await page.press('Enter')
  await expect.poll(() => page.call('wasSent', 'nuv:download-update')).toEqual([[]])
})

test('a required update that fails can be postponed, so that users still reach their notes', async () => {
  await broadcast({ update: { ...update, state: 'error', updateRequired: true } })
  await expect.poll(() => page.hear()).toBe('button Not now')
  await page.press('Enter')
  await expect.poll(readPage).not.toContain('Nuvra needs an update')
})

test('a user who was signed out because of another sign-in reads the reason on the sign-in screen', async () => {
  // The reason is sent while the user is still signed in, so it has to outlast the change to the
  // sign-in screen.
  await page.call('tell', 'nuv:forced-logout', 'device_revoked')
  await broadcast({ auth: { status: 'unauthenticated', email: null, profile: null, profileHydrated: false } })
  await expect.poll(readPage).toContain('Welcome to Nuvra')
  expect(await readPage()).toContain('You have signed in elsewhere')
  await expect.poll(() => page.hear()).toBe('button OK')
  await page.press('Enter')
  await expect.poll(readPage).not.toContain('You have signed in elsewhere')
  await expect.poll(() => page.hear()).toBe('textbox E-mail')
})

test("a message says that a setting can't be saved", async () => {
  await page.call('focusLanguage')
  await page.press('Enter', 'ArrowUp', 'Enter')
  await expect.poll(readPage).toContain('Your changes could not be saved')
})
