import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'
import { chooseFile } from './support/file-dialog'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

/** Presses the tab key until the control with this name has the focus. */
const tabTo = (name: string) =>
  waitUntil(`the focus is on "${name}"`, async () => {
    const focused = await user.page.evaluate(() => {
      const element = document.activeElement!
      return element.ariaLabel ?? element.textContent
    })
    if (focused !== name) await user.desktop.press('Tab')
    return focused === name
  })
const press = (...keys: string[]) => user.desktop.press(...keys)
const see = (text: string) => user.page.locator(`::-p-text(${text})`).wait()

/** The stored terms. Those that are paused stand in parentheses. */
const terms = async () =>
  (await user.snapshot()).settings.dictionary
    .map(({ canonical, enabled }) => (enabled ? canonical : `(${canonical})`))
    .join(' ')
const holds = (expected: string) => expect.poll(terms).toBe(expected)

test('terms can be added, edited, paused, deleted and restored by keyboard alone', async () => {
  await waitUntil('the main window has the focus, and shows the dictionary', async () => {
    await user.page.bringToFront()
    await press('ctrl+3')
    return user.page.$('::-p-text(No custom terms yet)')
  })
  await tabTo('Add a name or a term, then press Enter')
  for (const term of ['Grafana', 'Rust', 'Okonkwo']) {
    await user.desktop.type(term)
    await press('Return')
  }
  await holds('Okonkwo Rust Grafana')

  await tabTo('Grafana')
  await press('Up', 'Return')
  await user.desktop.type('Rustacean')
  await press('Return', 'Down')
  await tabTo('Active')
  await press('space')
  await holds('Okonkwo Rustacean (Grafana)')

  await press('Up')
  await tabTo('Delete')
  await press('Return')
  await holds('Okonkwo (Grafana)')
  await tabTo('Undo')
  await press('Return')
  await holds('Okonkwo Rustacean (Grafana)')
})

test('a word list can be imported from a file, and a file in an unsupported encoding is refused', async () => {
  const importFile = async (name: string, content: Buffer) => {
    const file = path.join(user.desktop.folder, name)
    await writeFile(file, content)
    await tabTo('Choose file')
    await press('Return')
    await chooseFile(user.desktop, 'Import dictionary', file)
  }
  await tabTo('Import dictionary')
  await press('Return')
  await importFile('gbk.csv', Buffer.from('d5c5c8fd', 'hex'))
  await see('Import failed: The file is not UTF-8 text.')
  await importFile('utf16.csv', Buffer.from('\uFEFF张三', 'utf16le'))
  await importFile('plain.csv', Buffer.from('词条\n张三,李四\n'))
  await see('Imported 2 terms.')
  await tabTo('Import dictionary')
  await press('Return')
  await importFile('marked.csv', Buffer.from('\uFEFF词条\n王五\n张三\n'))
  await see('1 imported, 1 duplicate or invalid skipped.')
  await holds('Okonkwo Rustacean (Grafana) 张三 李四 王五')
})

test('the list of contacts stays in view below a long dictionary while the user searches it', async () => {
  await user.page.evaluate(async () => {
    const { settings } = await nuv.getSnapshot()
    const [term] = settings.dictionary
    const dictionary = Array.from({ length: 200 }, (_, index) => ({ ...term!, canonical: `term ${index}` }))
    const names = Array.from({ length: 100 }, (_, index) => `Ann ${index}`)
    await nuv.saveSettings({ ...settings, dictionary, systemContacts: { ...settings.systemContacts, names } })
  })
  await user.page.locator('::-p-aria([name="Manage contacts"][role="button"])').click()
  await user.page.keyboard.type('Ann 42')
  await waitUntil('only she is left', () =>
    user.page.$$eval('.contacts-names__all li', names => names.length === 1),
  )
  const isFieldInSight = await user.page.evaluate(async () => {
    // Waits ten frames, in which the page would render more terms and move the field out of view.
    for (let picture = 0; picture < 10; picture++) await new Promise(requestAnimationFrame)
    return document.activeElement!.getBoundingClientRect().bottom < innerHeight
  })
  expect(isFieldInSight).toBe(true)
})
