import type { KeyInput } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

const see = (text: string) => user.page.locator(`::-p-text(${text})`).wait()
const press = async (...keys: KeyInput[]) => {
  for (const key of keys) await user.page.keyboard.press(key)
}
const texts = async () => (await user.snapshot()).notes.map(({ finalText }) => finalText)

test('a new note is saved while the user types, undisturbed by a note that is dictated at the same time', async () => {
  await user.page.locator('::-p-aria(New note)').click()
  await see('Saved')
  await user.desktop.type('Plans')
  await see('Unsaved')
  await user.beginToSpeak('buy some bread')
  await user.desktop.type(' for the weekend')
  await user.finish('Left')
  await user.desktop.type(', all of them')
  await see('Saved')
  await expect
    .poll(texts)
    .toEqual([
      '<h1>Plans for the weekend, all of them</h1><p></p>',
      expect.stringContaining('Buy some bread.'),
      expect.stringContaining('Welcome'),
    ])
  await user.desktop.press('Escape')
  await see('Buy some bread.')
  await see('3 notes')
})

test('words that were typed just before a quit are there at the next start', async () => {
  await user.page.locator('::-p-aria(New note)').click()
  await see('Saved')
  await user.desktop.type('Written at the last moment')
  await see('Written at the last moment')
  await user.application.quit()
  await user.startAgain()
  await see('Written at the last moment')
})

test('a note can be found and deleted by keyboard alone, and restored from the trash', async () => {
  await user.desktop.press('Escape')
  await see('4 notes')
  await user.page.locator('::-p-aria(Search notes…)').fill('bread')
  await see('1 note')
  await press('ArrowDown', 'Enter')
  await see('Back to notes')
  await press('Escape')
  await see('1 note')

  await press('Tab', 'Enter')
  await press(
    'ArrowDown',
    'ArrowDown',
    'ArrowDown',
    'ArrowDown',
    'ArrowDown',
    'ArrowRight',
    'ArrowDown',
    'Enter',
  )
  await see('Delete this note?')
  await press('Enter')
  await see('No matching notes.')
  expect((await user.snapshot()).notes).toHaveLength(3)

  await user.page.locator('::-p-text(All notes)').click()
  await press('ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter')
  await see('Empty trash')
  await user.page.locator('::-p-text(Buy some bread.)').click({ button: 'right' })
  await press('ArrowDown', 'Enter')
  await see('No matching notes.')
  expect((await user.snapshot()).notes).toHaveLength(4)
})
