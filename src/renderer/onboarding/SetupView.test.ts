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

const onGnome = (accessibility: 'unknown' | 'denied' | 'granted', setupCompleted = false) => {
  const { settings, permissions } = sampleSnapshot()
  const questions: AppSnapshot['permissions']['questions'] = ['add-shortcuts', 'remote-desktop']
  return stampSnapshotRevision(
    sampleSnapshot({
      uiLocale: { systemLocale: 'en', resolved: 'en' },
      settings: { ...settings, setupCompleted, onboardingVersion: 2 },
      permissions: {
        ...permissions,
        microphone: 'granted',
        accessibility,
        isAskedByDesktop: true,
        questions,
      },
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

test('the setup continues only when the microphone is allowed, if need be in the system’s settings', async () => {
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

test('a choice that can’t be saved is reset, and saving the end of the setup is tried again', async () => {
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

test('the setup can go on while the speech model is downloading, and the download can be stopped and continued', async () => {
  const setup = await SourcePage.open(MAIN_WINDOW)
  const whileModel = (state: 'fetching' | 'stopped') => {
    const progress = { receivedBytes: 2 ** 20, totalBytes: 4 * 2 ** 20 }
    const languages = { zh: { state, ...progress } }
    const speechModels: AppSnapshot['speechModels'] = { systemLanguage: 'zh', languages }
    return stampSnapshotRevision({ ...newcomer('granted'), speechModels })
  }
  const asked = (name: string) => setup.call('wasSent', `nuv:${name}-speech-model`)
  await setup.call('show', whileModel('fetching'), { 'nuv:refresh': whileModel('fetching') })
  for (const title of ['Welcome to Nuvra', 'Set your voice input key']) {
    await expect.poll(() => setup.call('readHeading')).toBe(title)
    await setup.click('.setup__next')
  }
  await expect
    .poll(() => setup.call('readPage'))
    .toMatch(/Chinese \(Mandarin\) is downloading.*1\.0 MB \/ 4\.0 MB/)
  await setup.click('.speech-model .btn')
  await expect.poll(() => asked('stop')).toEqual([['auto']])
  await setup.call('answer', 'nuv:refresh', whileModel('stopped'))
  await expect.poll(() => setup.call('readPage')).toContain('is stopped')
  await setup.click('.speech-model .btn')
  await expect.poll(() => asked('fetch')).toEqual([['auto']])
  const onlyEnglish: AppSnapshot['speechModels'] = {
    systemLanguage: 'en',
    languages: { en: { state: 'ready', hasLicence: false } },
  }
  const elsewhere = stampSnapshotRevision({ ...newcomer('granted'), speechModels: onlyEnglish })
  await setup.call('answer', 'nuv:refresh', elsewhere)
  await expect.poll(() => setup.call('readPage')).toContain('This computer understands English.')
  await setup.click('.setup__next')
  await expect.poll(() => setup.call('readPage')).toContain('4 / 4')
  await setup.close()
})

test('on macOS each permission is requested once, after that the system’s settings are opened', async () => {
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

test('a hotkey that the input method consumes can be replaced by one that reaches Nuvra', async () => {
  const japanese = await SourcePage.open(MAIN_WINDOW)
  const { permissions, settings, ...rest } = newcomer('granted')
  const snapshot = stampSnapshotRevision({
    ...rest,
    permissions: {
      ...permissions,
      hidesTyping: true,
      hotkeysOfInputMethods: ['CommandOrControl+Shift+Space'],
    },
    settings: { ...settings, hotkey: 'CommandOrControl+Shift+Space' },
  })
  await japanese.call('show', snapshot, { 'nuv:refresh': snapshot })
  await expect.poll(() => japanese.call('readPage')).toContain('1 / 4')
  await japanese.click('.setup__next')
  await expect.poll(() => japanese.call('readPage')).toContain('Your input method uses Ctrl+Shift+Space')
  await japanese.click('.hotkey-problems .btn')
  await expect
    .poll(async () => {
      const saves = (await japanese.call('wasSent', 'nuv:save-settings')) as [AppSnapshot['settings']][]
      return saves[0]?.[0].hotkey
    })
    .toBe('Alt+Shift+Space')
  await japanese.close()
})

test('where the desktop asks for permission, the last step requests it, and the user can start without it', async () => {
  const gnome = await SourcePage.open(MAIN_WINDOW)
  const unknown = onGnome('unknown')
  await gnome.call('show', unknown, { 'nuv:refresh': unknown, 'nuv:mic-test-start': { sessionId: 'test' } })
  await expect.poll(() => gnome.call('readPage')).toContain('1 / 5')
  for (let step = 1; step < 5; step++) await gnome.click('.setup__next')
  await expect.poll(() => gnome.call('readPage')).toContain('turn on “Allow Remote Interaction”')
  expect(await gnome.call('wasSent', 'nuv:request-accessibility')).toEqual([])

  await gnome.call('answer', 'nuv:refresh', onGnome('denied'))
  await gnome.click('.desktop-questions__answer .btn')
  await expect.poll(() => gnome.call('readPage')).toContain('Not all was allowed')
  expect(await gnome.call('wasSent', 'nuv:request-accessibility')).toEqual([[]])
  await gnome.click('.setup__next')
  await expect.poll(() => gnome.call('readPage')).toContain('Your desktop doesn’t allow dictation yet')
  expect(await gnome.call('readPage')).not.toContain('Your desktop asks first')
  await gnome.close()
})

test('after the setup on another desktop, the user learns once what this desktop asks', async () => {
  const gnome = await SourcePage.open(MAIN_WINDOW)
  await gnome.call('show', onGnome('unknown', true))
  await expect.poll(() => gnome.call('readPage')).toContain('Your desktop asks first')
  await gnome.click('.dialog__actions .btn')
  await expect
    .poll(async () => {
      const saves = (await gnome.call('wasSent', 'nuv:save-settings')) as [AppSnapshot['settings']][]
      return saves.map(([{ onboardingVersion }]) => onboardingVersion)
    })
    .toContain(3)
  await gnome.close()
})
