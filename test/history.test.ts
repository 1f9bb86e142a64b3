import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { LocalDatabase } from '../src/main/database/connection'
import { DictatingUser } from './support/dictating-user'
import { typeOver } from './support/type-over'

const DAY_MS = 86_400_000

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

/** Selects the visible view. The other views stay in the page, but are hidden. */
const VIEW = 'main > :not([hidden])'

const click = (name: string) => user.page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
const clickText = (text: string) => user.page.locator(`${VIEW} ::-p-text(${text})`).click()
const readAll = (selector: string) =>
  user.page.$$eval(`${VIEW} ${selector}`, elements => elements.map(({ textContent }) => textContent))
const shows = (text: string) =>
  waitUntil(`the view shows "${text}"`, async () =>
    (await readAll('section')).some(all => all.includes(text)),
  )

const find = (text: string) => typeOver(user.page, `${VIEW} input[type=search]`, text)
const showsOnly = (text: string) => expect.poll(() => readAll('li')).toEqual([expect.stringContaining(text)])

async function dictate(text: string): Promise<void> {
  await user.editor.focus()
  await user.beginToSpeak(text)
  await user.finish()
  await waitUntil('the history has it', async () =>
    (await user.snapshot()).history[0]?.rawText.includes(text),
  )
}

/** Presses the play button, and waits until a part of the recording has been played. */
async function hearRecording(): Promise<void> {
  const slider = await user.page.waitForSelector(`${VIEW} [role=slider]`)
  const heard = slider!.evaluate(
    slider =>
      new Promise<void>(resolve => {
        const look = () => Number(slider.getAttribute('aria-valuenow')) > 0 && resolve()
        new MutationObserver(look).observe(slider, { attributes: true })
      }),
  )
  await user.page.locator(`${VIEW} [aria-label=Play]`).click()
  await heard
}

/** Changes the date of all entries in the history to yesterday. */
async function spokenYesterday(): Promise<void> {
  await user.application.quit()
  const database = new LocalDatabase(path.join(user.application.userData, 'nuv.db'), {
    ...console,
    info() {},
  })
  const db = database.openDatabase()
  const yesterday = new Date(Date.now() - DAY_MS).toISOString()
  db.prepare(
    `UPDATE history SET created_at = :yesterday, payload_json = json_set(payload_json, '$.createdAt', :yesterday)`,
  ).run({ yesterday })
  database.closeDatabase()
  await user.startAgain()
}

test('dictations can be found by day, word and time, and played', async () => {
  await dictate('we meet at three')
  await spokenYesterday()
  await dictate('buy some bread')
  await dictate('uh call ann')
  await click('History')
  await shows('Call ann.')
  expect(await readAll('h2')).toHaveLength(2)

  // Search for the time of the oldest dictation, since the two newer ones may have the same time.
  const { createdAt } = (await user.snapshot()).history[2]!
  const time = new Date(createdAt).toTimeString().slice(0, 8)
  await find(time)
  await showsOnly('We meet at three.')
  await find('bread')
  await showsOnly('Buy some bread.')
  await clickText('Buy some bread.')
  await hearRecording()
  await click('Clear search')
})

test('AI can structure one entry, and another becomes a note that still plays its recording', async () => {
  await user.page.evaluate(async () => {
    const { sessionId, outputMode } = (await nuv.getSnapshot()).history[1]!
    await nuv.updateHistoryText({ sessionId, outputMode, finalText: 'um buy some bread.' })
  })
  await shows('um buy')
  await click('AI structuring')
  await click('Accept')
  await waitUntil('the new text is saved', async () =>
    (await user.snapshot()).history[1]?.finalText.startsWith('<p>'),
  )

  await click('Convert to note')
  await click('Confirm move')
  await waitUntil('the entry has left the history', async () => (await readAll('li')).length === 2)
  await click('Notes')
  await clickText('Buy some bread.')
  await hearRecording()
})

test('an interrupted dictation says what is left of it, and can be played', async () => {
  await user.editor.focus()
  await user.beginToSpeak('so far')
  await fetch(`${user.backend.url}/__test/cut-speech`, { method: 'POST' })
  await click('History')
  await find('far')
  await clickText('so far')
  await shows('The recognised words are here, and so is the recording.')
  await hearRecording()
})

test('cancelling a deletion keeps the entries selected', async () => {
  await click('Clear search')
  await click('Multi-select')
  await clickText('Select all')
  await clickText('Delete')
  await user.page.keyboard.press('Escape')
  await user.page.waitForSelector('[role=dialog]', { hidden: true })
  await shows('3 selected')
  await clickText('Delete')
  await user.page.keyboard.press('Enter')
  await shows('No history yet')
})

test('copying from the history gives the same text that another application got', async () => {
  const before = (await user.editor.text()).trim()
  await dictate('shopping for 2*3*4 euros:\n1. milk\n2. eggs')
  const delivered = await waitUntil('the editor has it', async () =>
    (await user.editor.text()).trim().slice(before.length).trim(),
  )
  await click('Done')
  await clickText('2*3*4 euros')
  const selected = await user.page.$eval('.history-card__text ol', list => {
    getSelection()!.selectAllChildren(list)
    const clipboardData = new DataTransfer()
    list.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
    return clipboardData.getData('text/plain')
  })
  expect(selected).toBe('1. Milk\n2. Eggs')
  await clickText('Copy')
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'ctrl+v')
  await waitUntil(
    'the editor has only the copied text',
    async () => (await user.editor.text()).trim() === delivered,
  )
})
