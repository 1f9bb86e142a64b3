import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../../test/pages/installed-apps.tsx'))
  await page.call('show', [app('Old Chat', 'com.old'), app('Mail (stored)', 'com.mail')])
})
afterAll(() => page?.close())

const app = (name: string, identifier: string) => ({ id: identifier, name, identifier })
const numbered = Array.from({ length: 100 }, (_, index) => app(`App ${index}`, `org.app${index}`))

test('if the applications could not be listed, that is tried again when the user wants to search them', async () => {
  await expect.poll(() => page.call('alerts')).toEqual(['The apps can’t be listed. Please try again later.'])
  await page.call('install', [
    app('Mail', 'com.mail'),
    app('Code', 'com.maker.code'),
    app('Codec', 'com.maker.codec'),
    ...numbered,
  ])
  await page.click('input')
  await expect.poll(() => page.call('alerts')).toEqual([])
  expect(await page.call('listed')).toEqual(['O Old Chat com.old Not installed', 'M Mail com.mail'])
})

test('an application is found by words of its name and identifier, and can be added with the keyboard', async () => {
  await page.type('maker COD')
  await expect.poll(() => page.call('found')).toEqual(['C Code com.maker.code', 'C Codec com.maker.codec'])
  await page.press('ArrowDown', 'Enter')
  expect(await page.hear()).toBe('combobox Search installed apps Codec')
  await page.press('Enter')
  expect(await page.call('listed')).toContainEqual('C Codec com.maker.codec')
  expect(await page.hear()).toBe('combobox Search installed apps')

  await page.click('li button')
  expect(await page.call('listed')).toEqual(['M Mail com.mail', 'C Codec com.maker.codec'])
  expect(await page.hear()).toBe('button Delete')
})

test('icons are loaded as far as the user scrolls, and a little further', async () => {
  const configured = 3
  expect(await page.call('iconsWanted')).toBe(configured + 24)
  await page.click('input')
  await page.call('scrollFound', 40)
  await expect.poll(() => page.call('iconsWanted')).toBeGreaterThanOrEqual(configured + 64)
})
