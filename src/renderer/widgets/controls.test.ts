/*
 * Operates the controls of a test page with keys and clicks, then checks which element has the
 * focus, how many menus are open and which actions ran. The tests share one page and must run in
 * order, because many of them start from the focus that the one before left behind. Steps whose
 * result may come late are polled.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/controls.tsx'))
  await page.call('show')
})
// `page` is still undefined if opening it failed, hence the `?.`.
afterAll(() => page?.close())

const openMenus = () => page.call('openMenus')

test('a select can be used with the keyboard, across its groups', async () => {
  await page.press('Tab')
  expect(await page.hear()).toBe('combobox Size Middle')
  await page.press('ArrowUp')
  expect(await openMenus()).toBe(0)

  // Moving through the open list doesn't choose anything: after Escape the size is still Middle.
  await page.press('Enter', 'ArrowDown', 'ArrowDown', 'Escape')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Middle'])
  await page.press('ArrowDown', 'ArrowUp', 'ArrowUp', 'Enter')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Small'])

  // Tab closes the open list and moves on to the next control in the same press.
  await page.press('Enter', 'Tab')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'radio Light'])
})

test('the Tab key stops once in a segmented control, and the arrow keys choose an option', async () => {
  expect(await page.hear()).toBe('radio Light')
  await page.press('ArrowRight')
  await expect.poll(() => page.hear()).toBe('radio Dark')
})

test('a context menu and its submenu can be used with the keyboard, and give the focus back when they close', async () => {
  // A single Tab leaves the segmented control, whichever option is chosen.
  await page.press('Tab', 'Enter')
  await expect.poll(openMenus).toBe(1)

  // Neither Enter runs an action here, and the menu stays open.
  await page.press('ArrowDown', 'ArrowDown', 'Enter', 'ArrowDown', 'Enter')
  expect([await page.call('doneThings'), await openMenus()]).toEqual([[], 1])

  await page.press('Home')
  expect(await page.hear()).toBe('menuitem Copy')
  await page.press('End', 'ArrowRight')
  expect(await openMenus()).toBe(2)
  // Escape closes one level at a time: the submenu goes, its parent stays.
  await page.press('Escape')
  expect(await openMenus()).toBe(1)
  await page.press('ArrowRight', 'ArrowDown', 'Enter')
  expect([await page.call('doneThings'), await openMenus()]).toEqual([['travel'], 0])
  await expect.poll(() => page.hear()).toBe('button More')
})

test('a left click beside a context menu closes it, a right click does not, and its button opens and closes it', async () => {
  await page.press('Enter')
  await expect.poll(openMenus).toBe(1)
  // The argument is the mouse button as the DOM numbers it: 2 is the right one, 0 the left one.
  await page.call('pressMouse', 2)
  expect(await openMenus()).toBe(1)
  await page.call('pressMouse', 0)
  await expect.poll(openMenus).toBe(0)
  // The first click opens the menu, the second closes it.
  for (const open of [1, 0]) {
    await page.click('[data-menu-button]')
    await expect.poll(openMenus).toBe(open)
  }
  await expect.poll(() => page.hear()).toBe('button More')
})

test('a select in a dialog can be used with the mouse, and the dialog stays open until the user clicks beside it', async () => {
  await page.press('Tab', 'Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  // The clicks below need the dialog to have stopped moving.
  await expect.poll(() => page.call('isDialogStill')).toBe(true)
  await page.click('.dialog .nuv-select__trigger')
  await page.click('.dialog [role=option]')
  expect([await openMenus(), await page.hear()]).toEqual([0, 'combobox Size Small'])
  expect(await page.call('showsKeyboardRing')).toBe(false)
  // The segmented control lies outside the dialog, so this is the click beside it.
  await page.click('.segmented-control')
  await expect.poll(() => page.hear()).toBe('button Ask')
})

test('a toast covers neither menus nor dialogs, and can be clicked while a dialog is open', async () => {
  await page.call('tell')
  await page.call('openMenuOnToast')
  await page.click('.context-menu__item:last-child')
  expect(await page.call('doneThings')).toEqual(['travel'])
  await page.press('Escape', 'Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  await page.click('.toast .btn')
  // The list keeps earlier actions, so "restart" joins "travel". The focus stays in the dialog
  // although the toast was clicked.
  expect([await page.call('doneThings'), await page.hear()]).toEqual([
    ['travel', 'restart'],
    'combobox Size Middle',
  ])
  await page.press('Escape')
  await expect.poll(() => page.hear()).toBe('button Ask')
})

test('a view that fails to render leaves the others usable, and can be tried again', async () => {
  await page.press('Tab')
  expect(await page.hear()).toBe('button Bold')
  // After Enter on Bold, Tab leads to the button that retries the view. Once that is pressed, Tab
  // finds Bold again.
  await page.press('Enter', 'Tab')
  await expect.poll(() => page.hear()).toBe('button Try again')
  await page.press('Enter', 'Tab')
  await expect.poll(() => page.hear()).toBe('button Bold')
})

test('when one dialog replaces another, closing it returns the focus to the button that opened the first', async () => {
  await page.call('focusButton', 'Ask')
  await page.press('Enter')
  await expect.poll(() => page.hear()).toBe('combobox Size Middle')
  // Opens the second dialog from within the first. The control that had the focus there is gone
  // afterwards, so Escape has to lead back to Ask.
  await page.press('Tab', 'Enter')
  await expect.poll(() => page.hear()).toBe('button Yes')
  await page.press('Escape')
  await expect.poll(() => page.hear()).toBe('button Ask')
})

test('the key that opens a question doesn’t also answer it while it is held down', async () => {
  await page.call('focusButton', 'Delete')
  await page.hold('Enter')
  await expect.poll(() => page.hear()).toBe('button Delete all')
  // Looks for this one entry, since the list still holds those of earlier tests.
  expect(await page.call('doneThings')).not.toContain('deleted')
  // Only a fresh press, after the key was held, answers the question.
  await page.press('Enter')
  expect(await page.call('doneThings')).toContain('deleted')
})
