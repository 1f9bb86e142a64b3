import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
let hud: Page
beforeAll(async () => {
  user = await DictatingUser.start()
  hud = await user.application.page('hud')
  await user.editor.focus()
})
afterAll(() => user?.leave())

/** Selects the HUD's pill, and not the still picture below it, which is shown until the pill is drawn. */
const PILL = '.hud[data-phase] > .hud-pill'

/** Collects every text that the HUD shows until it disappears. */
const followTexts = () =>
  hud.evaluate(
    selector =>
      new Promise<string[]>(resolve => {
        const texts: string[] = []
        const observer = new MutationObserver(() => {
          const pill = document.querySelector(selector)
          const text = pill?.textContent ?? ''
          if (text && text !== texts.at(-1)) texts.push(text)
          if (pill) return
          observer.disconnect()
          resolve(texts)
        })
        observer.observe(document.body, { childList: true, subtree: true, characterData: true })
      }),
    PILL,
  )

test('the HUD shows the progress of the dictation, and leaves the focus to the editor', async () => {
  const texts = followTexts()
  const moved = waitUntil('the meter moves', () => hud.$('.hud-wave[data-active="true"]'))
  await Promise.all([moved, user.beginToSpeak('we meet at three')])
  expect(await user.editor.hasFocus()).toBe(true)
  await user.finish()
  await user.editor.waitForText('We meet at three.')
  expect((await texts)[0]).toBe('Transcribing')
  expect(await user.editor.hasFocus()).toBe(true)
})

test('a click on the HUD retries a failed polish, and copies the text to the clipboard', async () => {
  await user.backend.set({ polishFailure: { status: 502, code: 'upstream_error', message: 'No.' } })
  await user.beginToSpeak('uh we agree')
  await user.finish()
  await hud.waitForSelector('[aria-label="Retry cleanup"]')
  await user.backend.reset()
  // The retry button is at the right end of the wide pill, 250 pixels from the middle of the screen.
  await user.desktop.click(640 + 230, 698 + 22)
  const text = () => hud.$eval(PILL, pill => pill.textContent)
  await waitUntil('the HUD says so', async () => (await text()) === 'Copied to the clipboard')
  expect(await user.editor.hasFocus()).toBe(true)
  await user.desktop.press('ctrl+a', 'ctrl+v')
  await user.editor.waitForText('We agree.')
})

test('the HUD loads only the code of its own page, and follows the theme of the main window', async () => {
  const loaded = await hud.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(loaded.filter(name => /MainApp|AuthView/.test(name))).toEqual([])
  expect(loaded.some(name => name.includes('HudWindowRoot'))).toBe(true)
  await user.page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    await nuv.saveSettings({ ...settings, theme: 'dark' }, settings)
  })
  for (const window of [user.page, hud]) {
    await window.waitForFunction(() => document.documentElement.dataset.theme === 'dark')
  }
})

test('windows and menus use the font that comes with the application', async () => {
  for (const window of [user.page, hud]) {
    const families = await window.evaluate(() =>
      [...document.fonts].filter(({ status }) => status === 'loaded').map(({ family }) => family),
    )
    expect(families).toContain('Geist Variable')
  }
  const hasMenuLetters = () => fetch('/assets/geist-latin-wght-normal.woff2').then(({ ok }) => ok)
  expect(await user.page.evaluate(hasMenuLetters)).toBe(true)
})
