import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/controls.tsx'))
  await page.call('show')
})
afterAll(() => page?.close())

const openMenus = () => page.call('openMenus')

test('a select is worked by keyboard, across its groups', async () => {
  await page.press('Tab')
  expect(await page.hear()).toBe('combobox Size Middle')
  await page.press('ArrowUp')
  expect(await openMenus()).toBe(0)

  await page.press('Enter', 'ArrowDown', 'ArrowDown', 'Escape')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Middle'])
  await page.press('ArrowDown', 'ArrowUp', 'ArrowUp', 'Enter')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Small'])

  await page.press('Enter', 'Tab')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'radio Light'])
})

test('a segmented control is one stop, and its arrows choose', async () => {
  expect(await page.hear()).toBe('radio Light')
  await page.press('ArrowRight')
  await expect.poll(() => page.hear()).toBe('radio Dark')
})

test('a context menu is reached by keyboard, with its submenu, and gives the focus back', async () => {
  await page.press('Tab', 'Enter')
  await expect.poll(openMenus).toBe(1)

  await page.press('ArrowDown', 'ArrowDown', 'Enter', 'ArrowDown', 'Enter')
  expect([await page.call('doneThings'), await openMenus()]).toEqual([[], 1])

  await page.press('Home')
  expect(await page.hear()).toBe('menuitem Copy')
  await page.press('End', 'ArrowRight')
  expect(await openMenus()).toBe(2)
  await page.press('Escape')
  expect(await openMenus()).toBe(1)
  await page.press('ArrowRight', 'ArrowDown', 'Enter')
  expect([await page.call('doneThings'), await openMenus()]).toEqual([['travel'], 0])
  await expect.poll(() => page.hear()).toBe('button More')
})

test('a press beside a context menu closes it, unless it asks for another one, and so does its button', async () => {
  await page.press('Enter')
  await expect.poll(openMenus).toBe(1)
  await page.call('pressMouse', 2)
  expect(await openMenus()).toBe(1)
  await page.call('pressMouse', 0)
  await expect.poll(openMenus).toBe(0)
  for (const open of [1, 0]) {
    await page.click('[data-menu-button]')
    await expect.poll(openMenus).toBe(open)
  }
  await expect.poll(() => page.hear()).toBe('button More')
})

test('in a dialog a select is worked by mouse, and the dialog stays until something behind it is clicked', async () => {
  await page.press('Tab', 'Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  await expect.poll(() => page.call('isDialogStill')).toBe(true)
  await page.click('.dialog .nuv-select__trigger')
  await page.click('.dialog [role=option]')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Small'])
  expect(await page.call('showsKeyboardRing')).toBe(false)
  await page.click('.segmented-control')
  await expect.poll(() => page.hear()).toBe('button Ask')
})

test('a toast covers neither menus nor dialogs, and can be used beside a dialog', async () => {
  await page.call('tell')
  await page.call('openMenuOnToast')
  await page.click('.context-menu__item:last-child')
  expect(await page.call('doneThings')).toEqual(['travel'])
  await page.press('Escape', 'Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  await page.click('.toast .btn')
  expect([await page.call('doneThings'), await page.hear()]).toEqual([
    ['travel', 'restart'],
    'combobox Size Middle',
  ])
  await page.press('Escape')
  await expect.poll(() => page.hear()).toBe('button Ask')
})

test('a view that fails leaves the others alone, and can be tried again', async () => {
  await page.press('Tab')
  expect(await page.hear()).toBe('button Bold')
  await page.press('Enter', 'Tab')
  await expect.poll(() => page.hear()).toBe('button Try again')
  await page.press('Enter', 'Tab')
  await expect.poll(() => page.hear()).toBe('button Bold')
})

test('a dialog that takes the place of another one gives the focus back to where the first was opened', async () => {
  await page.call('focusButton', 'Ask')
  await page.press('Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  await page.press('Tab', 'Enter')
  await expect.poll(() => page.hear()).toBe('button Yes')
  await page.press('Escape')
  await expect.poll(() => page.hear()).toBe('button Ask')
})
