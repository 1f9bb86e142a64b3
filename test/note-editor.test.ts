import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user?.leave())

const click = (name: string) => user.page.locator(`::-p-aria(${name})`).click()
const newestNote = async () => (await user.snapshot()).notes[0]!
const stored = (text: string) =>
  waitUntil(`"${text}" is stored`, async () => (await newestNote()).finalText.includes(text))

async function beginNote() {
  await click('New note')
  await user.page.waitForSelector('.tiptap:focus')
  await user.desktop.press('End', 'Return')
}

const turnTo = {
  Markdown: async () => {
    await user.desktop.press('ctrl+e')
    await user.page.waitForSelector('textarea:focus')
  },
  'it looks': async () => {},
}

test.each([
  ['it looks', 'it looks'],
  ['Markdown', 'Markdown'],
  ['Markdown', 'it looks'],
] as const)('a picture that was copied as %s and pasted as %s outlives the first note', async (from, to) => {
  await beginNote()
  await user.page.evaluate(async () => {
    const canvas = new OffscreenCanvas(60, 40)
    canvas.getContext('2d')!.fillRect(0, 0, 60, 40)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'sketch.png', { type: 'image/png' }))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.querySelector('.tiptap')!.dispatchEvent(paste)
  })
  await stored('sketch.png')
  const { sessionId: firstNote } = await newestNote()
  await turnTo[from]()
  await user.desktop.press('ctrl+a', 'ctrl+c')
  if (from === 'Markdown') await user.desktop.press('ctrl+e')
  await click('Back to notes')

  await beginNote()
  await turnTo[to]()
  await user.desktop.press('ctrl+v')
  const { sessionId } = await newestNote()
  await stored(`nuv-note-attachment://${sessionId}/`)
  expect((await newestNote()).finalText).not.toContain(firstNote)
  await user.page.evaluate(async id => {
    await nuv.deleteNote(id)
    await nuv.permanentDeleteNote(id)
  }, firstNote)

  const [address] = /nuv-note-attachment:[^"]+/.exec((await newestNote()).finalText)!
  expect(await user.page.evaluate(async address => (await fetch(address)).ok, address)).toBe(true)
  if (to === 'Markdown') await user.desktop.press('ctrl+e')
  await click('Back to notes')
})

test('what is changed elsewhere comes into the open note, and the user writes on', async () => {
  await beginNote()
  await user.desktop.type('mine')
  await stored('mine')
  await user.page.evaluate(async () => {
    const { sessionId, finalText } = (await nuv.getSnapshot()).notes[0]!
    await nuv.updateNoteText({ sessionId, finalText: `<h2>From elsewhere</h2>${finalText}` })
  })
  await user.page.waitForSelector('.tiptap h2')
  await user.desktop.type(' and more')
  await stored('mine and more')
  expect((await newestNote()).finalText).toContain('From elsewhere')

  await user.desktop.press('ctrl+e')
  await user.page.waitForSelector('textarea:focus')
  await user.desktop.type(' as Markdown')
  await user.page.evaluate(async () => {
    const { sessionId, finalText } = (await nuv.getSnapshot()).notes[0]!
    await nuv.updateNoteText({ sessionId, finalText: `<h2>Once more</h2>${finalText}` })
  })
  const source = () => user.page.$eval('textarea', field => field.value)
  await expect.poll(source).toMatch(/^## Once more\n(.*\n)+mine and more as Markdown\n/)
  await user.desktop.type(' still')
  await stored('and more as Markdown still')
  expect((await newestNote()).finalText).toContain('Once more')
  await user.desktop.press('ctrl+e')
})

test('what was deleted comes back by an undo, after a look at the Markdown and after the note was left', async () => {
  const text = () => user.page.$eval('.tiptap', text => text.textContent)
  await click('Back to notes')
  await beginNote()
  await user.desktop.type('an important **paragraph** ')
  await stored('paragraph')
  await user.desktop.press('ctrl+a', 'BackSpace', 'ctrl+e')
  await user.page.waitForSelector('textarea:focus')
  await user.desktop.type('written as **Markdown**')
  await user.desktop.press('ctrl+e')
  await user.page.waitForSelector('.tiptap:focus strong')
  await user.desktop.press('Escape')
  await user.page.locator('::-p-text(written as)').click()

  await user.page.waitForSelector('.tiptap:focus')
  await user.desktop.press('ctrl+z')
  await expect.poll(text).not.toContain('written')
  await user.desktop.press('ctrl+z')
  await expect.poll(text).toContain('an important paragraph')
  await stored('an important')
})

test('the cursor stays in its word when the note is written in another way', async () => {
  await click('Back to notes')
  await beginNote()
  await user.desktop.type('a trip')
  await stored('a trip')
  const { sessionId, finalText } = await newestNote()
  const lines = '<p>a line</p>'.repeat(100)
  const added = `${finalText}${lines}<ul><li><p>some <strong>bold</strong> words </p></li></ul>${lines}`
  await user.page.evaluate(note => nuv.updateNoteText(note), { sessionId, finalText: added })
  const word = await user.page.waitForSelector('.tiptap strong')
  await word!.click()
  await user.desktop.press('Home', ...Array(7).fill('Right'))
  const topOf = (selector: string) => user.page.$eval(selector, shown => shown.getBoundingClientRect().top)
  const top = await topOf('.tiptap strong')

  await user.desktop.press('ctrl+e')
  await user.page.waitForSelector('textarea:focus')
  await user.desktop.type('X')
  await stored('<strong>boXld</strong>')
  // Whoever writes on at once loses no letter.
  await user.desktop.press('ctrl+e')
  await user.desktop.type('Y')
  await stored('<strong>boXYld</strong>')
  expect(Math.abs((await topOf('.tiptap strong')) - top)).toBeLessThan(20)
})

test('Ctrl+Shift+V takes a text as it is', async () => {
  await click('Back to notes')
  await beginNote()
  await user.page.evaluate(() => navigator.clipboard.writeText('# load __name__ *now*'))
  await user.desktop.press('ctrl+shift+v')
  await stored('<p># load __name__ *now*</p>')
  await user.desktop.press('Return', 'ctrl+v')
  await stored('<h1>load __name__ <em>now</em></h1>')
})

test('a link to a heading leads there, and leaves the window what it is', async () => {
  await click('Back to notes')
  await beginNote()
  await user.page.evaluate(async () => {
    const { sessionId } = (await nuv.getSnapshot()).notes[0]!
    const lines = '<p>line</p>'.repeat(60)
    const finalText = `<p><a href="#hud-options">HUD</a></p>${lines}<h2>HUD options</h2>${lines}`
    await nuv.updateNoteText({ sessionId, finalText })
  })
  const link = await user.page.waitForSelector('.tiptap a')
  const address = user.page.url()
  const seesHeading = () =>
    user.page.$eval('.tiptap h2', heading => heading.getBoundingClientRect().top < 200)
  await user.page.keyboard.down('Control')
  await link!.click()
  await user.page.keyboard.up('Control')
  await waitUntil('the heading is seen', seesHeading)

  await user.page.locator('.note-footer__mode').click()
  await click('[name="Preview"][role="menuitemradio"]')
  await user.page.waitForSelector('.tiptap[contenteditable=false]')
  await link!.click()
  await waitUntil('the heading is seen', seesHeading)
  expect(user.page.url()).toBe(address)
})
