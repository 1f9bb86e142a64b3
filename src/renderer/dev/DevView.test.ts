/*
 * Drives the debug window through one page that all the tests share, and checks what it shows and
 * which requests it sends. Controls are found by their English names, so the snapshot is always
 * shown in English. A test usually begins with `open`, which selects a section and discards
 * earlier requests. After that, it fills fields, presses buttons and polls, because the page
 * answers asynchronously.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dealerStateSchema } from '#shared/dealer/records'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/debug-window.tsx'))
})
// `page` is still undefined if opening it failed, and then there is nothing to close.
afterAll(() => page?.close())

const english = sampleSnapshot({ uiLocale: { systemLocale: 'en', resolved: 'en' } })
const currentSection = () => page.call('currentSection')
const readPage = () => page.call('readPage')
/**
 * Reading also empties the list: the stress test gets only the stop request at its end, not the
 * start request again. Each check therefore sees what was sent since the previous read.
 */
const readSent = () => page.call('readSent')

/**
 * `start` passes further options to the page, such as prepared answers to requests. Waiting for
 * the section's name makes sure that the last read removes the requests sent while it opened.
 */
async function open(section: string, name: string, start = {}): Promise<void> {
  await page.call('show', english, { section, ...start })
  await expect.poll(currentSection).toBe(name)
  await readSent()
}
const press = (name: string) => page.call('press', name)
/**
 * Relies on the focus selecting the old text: typing then replaces it, and a single Backspace
 * empties the field.
 */
async function fill(name: string, text: string): Promise<void> {
  await page.call('focus', name)
  if (text) await page.type(text)
  else await page.press('Backspace')
}

test('every section is shown in the user’s language', async () => {
  await open('demo', 'Demo mode')
  const names = (await page.call('sections')) as string[]
  // Seven sections that are always there, and the two for the HUD.
  expect(names).toHaveLength(9)
  for (const name of names) {
    await press(name)
    // Leaves out two sample texts that are Chinese in every language: a search and a sentence to polish.
    const texts = ((await readPage()) as string).split('\n').filter(text => !/今天天气|发布计划/.test(text))
    // Comparing with an empty list, instead of counting, makes a failure print the untranslated
    // lines.
    expect(texts.filter(text => /\p{Script=Han}/u.test(text))).toEqual([])
  }
})

test('without the requests for scripts, the sections of the HUD are missing, and the first section is shown instead', async () => {
  await page.call('show', english, { section: 'hud-state', isForDevelopers: false })
  await expect.poll(currentSection).toBe('Demo mode')
  expect(await page.call('sections')).not.toContain('HUD notices')
  // `DevView` has stored the id of the section it fell back to, so the demo section is expected to
  // stay even when the HUD sections are available again.
  await page.call('show', english)
  await expect.poll(currentSection).toBe('Demo mode')
})

test('mock contacts are added to the settings; 0 contacts empties only the list of names', async () => {
  /** Waits until the settings are saved: meanwhile all controls of the section are disabled. */
  const isSaved = () => expect.poll(() => page.call('isDisabled', 'Inject mock names')).toBe(false)
  await open('contacts', 'Contacts')
  // More than the limit: of the 600 requested names, 500 are expected in the list.
  await fill('Inject mock names', '600')
  await press('Inject')
  await expect.poll(readPage).toContain('synced · 500 names · on')
  await isSaved()
  // An empty field counts as 0.
  await fill('Inject mock names', '')
  await press('Inject')
  await expect.poll(readPage).toContain('Now: synced · 0 names')
  await isSaved()
  await press('Add one')
  await expect.poll(readPage).toContain('Removed name added')
  // Each request is a pair of its channel and the complete settings. The earlier injections are in
  // the list too, so only the last entry shows the result of all three steps.
  const saved = ((await readSent()) as [string, typeof english.settings][]).map(([, settings]) => settings)
  expect(saved.at(-1)).toEqual({
    ...english.settings,
    systemContacts: {
      enabled: true,
      names: [],
      removedNames: ['黑名单1'],
      importedAt: expect.stringMatching(/^\d{4}-/),
    },
  })
})

test('the stress test starts only with valid values, shows the values in use, and can always be stopped', async () => {
  await open('dealer', 'Parallel search')
  // Each of the first two presses has just one invalid value: first an interval that is too short,
  // then a prefix of only a space. Neither may send anything.
  await fill('Interval (ms)', '999')
  await press('Stress test')
  await fill('Interval (ms)', '2000')
  await fill('Query prefix', ' ')
  await press('Stress test')
  expect(await readSent()).toEqual([])
  // The spaces around the prefix are removed before it is sent.
  await fill('Query prefix', ' rain ')
  await press('Stress test')
  await expect
    .poll(readSent)
    .toEqual([['nuv:debug-start-dealer-stress', { intervalMs: 2000, queryPrefix: 'rain' }]])

  // A running test reported from outside replaces what was typed, here 2000 with 7000, and locks
  // the fields. The same button then stops the test.
  const stress = { enabled: true, running: true, intervalMs: 7000, queryPrefix: 'snow' }
  await page.call('change', { dealer: dealerStateSchema.parse({ stress }) })
  await expect.poll(() => page.call('readField', 'Interval (ms)')).toBe('7000')
  expect(await page.call('isDisabled', 'Query prefix')).toBe(true)
  await press('Stress test')
  await expect.poll(readSent).toEqual([['nuv:debug-stop-dealer-stress']])
})

test('the test of the back end sends the context that was read last, and reading again removes the old response', async () => {
  // The same object is in the first answer and in the expected second request, which proves that
  // the context was passed on.
  const appContext = { identifier: 'mousepad', name: 'Mousepad', platform: 'unknown' }
  await open('polish-context', 'Tone context', {
    answers: {
      'nuv:debug-polish-context-probe': {
        capturedAt: '2026-01-01T10:00:00.000Z',
        appContext,
        checks: [
          { id: 'a', label: 'first', ok: true, detail: '' },
          { id: 'b', label: 'second', ok: false, detail: '' },
        ],
      },
      'nuv:debug-polish-context-backend-probe': { ok: false, error: { code: 'offline' } },
    },
  })
  // Just above the longest delay allowed, which blocks both buttons.
  await fill('Delay in milliseconds', '10001')
  expect(await page.call('isDisabled', 'Read')).toBe(true)
  expect(await page.call('isDisabled', 'Send')).toBe(true)
  await fill('Delay in milliseconds', '0')
  await press('Read')
  // One of the two checks in the prepared answer is `ok`.
  await expect.poll(readPage).toContain('Context read: 1/2')
  await press('Send')
  await expect.poll(readPage).toContain('Answer of the back end')
  expect(await readSent()).toEqual([
    ['nuv:debug-polish-context-probe', { delayMs: 0 }],
    ['nuv:debug-polish-context-backend-probe', expect.objectContaining({ appContext })],
  ])
  await press('Read')
  await expect.poll(readPage).not.toContain('Answer of the back end')
})

test('a user who stays signed in because of unsent edits is not told that they were signed out', async () => {
  await open('auth', 'Sign-in')
  await press('Sign out')
  await press('Clear')
  // Once this later message is shown, the missing "Signed out" can't merely be late.
  await expect.poll(readPage).toContain('The address is forgotten')
  expect(await readPage()).not.toContain('Signed out')
  // Now the state itself says that the user is signed out, so the same button may report it.
  await page.call('change', { auth: { ...english.auth, status: 'unauthenticated' } })
  await press('Sign out')
  await expect.poll(readPage).toContain('Signed out')
})

test('the duration of a HUD notice is kept between half a second and a minute', async () => {
  await open('hud-notice', 'HUD notices')
  // An empty field gives the default of 10 seconds, 100 is raised to 500, and 70000 is lowered to
  // 60000.
  for (const duration of ['', '100', '70000']) {
    await fill('Duration (ms)', duration)
    await press('Show')
  }
  const sent = (await readSent()) as [string, { durationMs: number }][]
  expect(sent.map(([, { durationMs }]) => durationMs)).toEqual([10_000, 500, 60_000])
})
