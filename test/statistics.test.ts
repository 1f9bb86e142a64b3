import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { call } from '../platform/backend/testing/test-user'
import { DictatingUser } from './support/dictating-user'
import { chooseFile } from './support/file-dialog'

const DAY_MS = 86_400_000

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

const click = (name: string) => user.page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
const choose = async (item: string) => {
  await click('Share')
  await user.page.locator(`::-p-aria([name="${item}"][role="menuitem"])`).click()
}
const figures = () =>
  user.page.$$eval('.stats__value', values => values.map(({ textContent }) => textContent))
const daysOnScreen = () =>
  user.page.$$eval('[role=grid] [data-date]', days => days.map(day => day.getAttribute('data-date')!).sort())

/** Adds thirty dictations on ten recent days, but none yesterday. */
async function haveDictated() {
  const dictations = Array.from({ length: 30 }, (_, index) => ({
    at: Date.now() - [0, 2, 3, 4, 5, 6, 7, 8, 9, 10][index % 10]! * DAY_MS,
    words: 10 + index,
    audioMs: 12_000,
  }))
  await call(user.backend, 'POST', '/__test/dictations', { email: 'ada@example.com', dictations })
}

test('the statistics count every dictated word, and include the next dictation at once', async () => {
  await haveDictated()
  await click('Usage stats')
  await expect
    .poll(figures)
    .toEqual(['735 words', '12 min', '123 words/min', '6 min', '10 days', '1 day', '9 days'])

  await user.editor.focus()
  await user.beginToSpeak('we meet at three')
  await user.finish()
  await expect.poll(async () => (await figures())[0]).toBe('739 words')
  const today = await user.page.$$eval('[data-date]', days => days.map(({ ariaLabel }) => ariaLabel))
  expect(today).toContainEqual(expect.stringMatching(/^\w+ \d+, \d+ · 64 words · 4 dictations · \d+ sec$/))
})

test('the heat map can go back week by week to the first day', async () => {
  const newest = (await daysOnScreen())[0]!
  await click('Earlier')
  await expect
    .poll(async () => Date.parse((await daysOnScreen())[0]!))
    .toBe(Date.parse(newest) - 12 * 7 * DAY_MS)
  await click('Earlier')
  await click('Earlier')
  await expect
    .poll(async () => Date.parse((await daysOnScreen())[0]!))
    .toBeGreaterThan(Date.now() - 367 * DAY_MS)
  await user.page.locator('::-p-aria([name="Earlier"][role="button"][disabled])').wait()
})

test('the statistics can be copied as a picture and saved to a file', async () => {
  await choose('Copy as picture')
  await user.page.locator('::-p-text(Picture copied)').wait()
  const copied = await user.desktop.run('sh', '-c', 'xclip -selection clipboard -t image/png -o | base64')
  await choose('Save as picture…')
  const file = path.join(user.desktop.folder, 'year.png')
  await chooseFile(user.desktop, 'Save statistics', file)
  await user.page.locator('::-p-text(Picture saved)').wait()
  const saved = await readFile(file)
  expect(saved).toEqual(Buffer.from(copied, 'base64'))
  expect(PNG.sync.read(saved)).toMatchObject({ width: 1440, height: 1406 })
})
