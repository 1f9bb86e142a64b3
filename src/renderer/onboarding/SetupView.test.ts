import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import { SourcePage } from '../../../test/support/source-page'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'

const newcomer = (microphone: AppSnapshot['permissions']['microphone']) => {
  const { settings, permissions } = sampleSnapshot()
  return stampSnapshotRevision(
    sampleSnapshot({
      uiLocale: { systemLocale: 'en', resolved: 'en' },
      settings: { ...settings, setupCompleted: false },
      permissions: { ...permissions, microphone, accessibility: microphone },
    }),
  )
}

const MAIN_WINDOW = path.join(import.meta.dirname, '../../../test/pages/main-window.tsx')

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(MAIN_WINDOW)
})
afterAll(() => page?.close())

const read = () => page.call('readPage')
const goOn = () => page.click('.setup__foot .btn--primary')

test('nobody gets past a refused microphone, until the system’s settings allow it', async () => {
  const refused = newcomer('denied')
  await page.call('show', refused, {
    'nuv:refresh': refused,
    'nuv:mic-test-start': { sessionId: 'test' },
    'nuv:mic-test-levels': [0, 0.6],
  })
  await expect.poll(read).toContain('Restart Nuvra after changing permissions.')
  await page.click('.setup__row .btn')
  await expect.poll(() => page.call('wasSent', 'nuv:open-privacy-settings')).toEqual([['microphone']])
  await goOn()
  expect(await read()).toContain('1 / 4')

  await page.call('answer', 'nuv:refresh', newcomer('granted'))
  await expect.poll(read).toContain('Allowed')
  await expect.poll(read).toContain('It hears you.')
  await goOn()
  await expect.poll(() => page.call('wasSent', 'nuv:mic-test-stop')).toEqual([['test']])
  await expect.poll(read).toContain('Set your voice input key')
})

test('a choice that can’t be stored is taken back; the end of the setup is tried again', async () => {
  await goOn()
  await page.click('[aria-label="Spoken language"]')
  await page.press('ArrowDown', 'Enter')
  await expect.poll(read).toContain('Your changes could not be saved')
  expect(await read()).toContain('Auto detect')
  await goOn()
  await goOn()
  await expect.poll(read).toContain('Press, and speak')
  await expect
    .poll(async () => {
      const saves = (await page.call('wasSent', 'nuv:save-settings')) as [AppSnapshot['settings']][]
      return saves.filter(([settings]) => settings.setupCompleted).length
    })
    .toBe(2)
})

test('macOS is asked once for each permission; after that only its settings help', async () => {
  const mac = await SourcePage.open(MAIN_WINDOW, { platform: 'MacIntel' })
  const unknown = newcomer('unknown')
  const refused = { granted: false }
  await mac.call('show', unknown, {
    'nuv:refresh': unknown,
    'nuv:request-microphone': refused,
    'nuv:request-accessibility': refused,
  })
  const asked = () =>
    Promise.all(
      ['request-microphone', 'request-accessibility', 'open-privacy-settings'].map(name =>
        mac.call('wasSent', `nuv:${name}`),
      ),
    )
  await expect.poll(() => mac.call('readPage')).toContain('Accessibility')
  await mac.click('.setup__row:nth-child(1) .btn')
  await mac.click('.setup__row:nth-child(2) .btn')
  await expect.poll(asked).toEqual([[[]], [[]], [['accessibility']]])
  await mac.click('.setup__row:nth-child(1) .btn')
  await expect.poll(asked).toEqual([[[]], [[]], [['accessibility'], ['microphone']]])
  await mac.close()
})
