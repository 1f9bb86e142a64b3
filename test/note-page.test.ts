import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { speakInTones, TONE_SAMPLE_RATE } from '../platform/speech/tones'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'
import { startModelServer } from './support/model-server'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterEach(() => user.backend.reset())
afterAll(() => user?.leave())

const click = (name: string) => user.page.locator(`::-p-aria(${name})`).click()
const shows = (text: string) => user.page.waitForSelector(`::-p-text(${text})`, { visible: true })
const newestNote = async () => (await user.snapshot()).notes[0]!
const stored = (text: string) =>
  waitUntil(`"${text}" is stored`, async () => (await newestNote()).finalText.includes(text))

/** Types a title and some lines into a new note. */
async function write(title: string, ...lines: string[]) {
  await click('New note')
  await user.page.waitForSelector('.tiptap:focus')
  await user.desktop.type(title)
  await user.desktop.press('Down')
  for (const [index, line] of lines.entries()) {
    if (index > 0) await user.desktop.press('shift+Return')
    await user.desktop.type(line)
  }
}
const selectLines = () => user.desktop.press('shift+Up', 'shift+Home')

test('a note that AI has organised keeps its files and links, and one undo restores the old text', async () => {
  await write('Meeting', 'um we meet at three')
  await stored('um we meet')
  await user.page.evaluate(async () => {
    const { sessionId, finalText } = (await nuv.getSnapshot()).notes[0]!
    const card = `<div class="note-att-card" data-att-id="a" data-att-session="${sessionId}" data-file-name="plan.pdf"></div>`
    const link = '<p><a href="https://example.com/">The room</a></p>'
    await nuv.updateNoteText({ sessionId, finalText: card + finalText + link })
  })
  await shows('plan.pdf')

  await click('Polish note')
  await shows('Organized')
  expect((await newestNote()).finalText).toContain('um we meet')
  await click('Accept')
  await stored('<p>We meet at three</p>')
  expect((await newestNote()).finalText).toMatch(/plan\.pdf.*Meeting.*href="https:\/\/example.com\/"/)

  await user.page.waitForSelector('.tiptap:focus')
  await user.desktop.press('ctrl+z')
  await shows('um we meet at three')
  await click('Back to notes')
})

test('AI formats selected lines as a list', async () => {
  await write('Shopping', '1) milk', '2) oats')
  await selectLines()
  await click('AI format')
  await shows('Formatted')
  await click('Accept')
  await stored('<ol><li><p>Milk</p></li><li><p>Oats</p></li></ol>')
  await user.desktop.press('Escape')
})

test('a selection can be rewritten by voice, even while the user looks at another page', async () => {
  const model = await startModelServer()
  model.reply = () => ({ text: '"Dear Ann,\nI look forward to seeing you."' })
  await user.backend.set({ modelServers: [{ url: model.url }] })
  await write('Letter', 'dear Ann', 'see you soon')
  await selectLines()
  await click('Voice rewrite')
  await user.recordingHasBegun()
  await click('History')
  await user.desktop.sound.speak({ samples: speakInTones('more politely'), sampleRate: TONE_SAMPLE_RATE })
  await user.finish()
  await click('Notes')
  await shows('Corrected')
  await click('Accept')
  await stored('<p>Dear Ann,<br>I look forward to seeing you.</p>')
  await model.close()
  await click('Back to notes')
})

test('leaving a note cancels the work of AI, but keeps the text', async () => {
  await user.backend.set({ polishDelayMs: 60_000 })
  await write('Ideas', 'um a boat')
  await click('Polish note')
  await shows('Organizing…')
  await user.desktop.press('Escape')
  await shows('Organizing…')
  await click('Back to notes')
  await shows('New note')
  await stored('um a boat')
})

test('when AI couldn’t change a note, the user can go on typing in it', async () => {
  await write('Harbour', 'A boat')
  await click('Polish note')
  await shows('This takes a language model')
  await user.page.locator('.tiptap ::-p-text(A boat)').click()
  await user.desktop.press('End')
  await user.desktop.type(' and oars')
  await stored('A boat and oars')
  await user.page.waitForSelector('::-p-text(This takes a language model)', { hidden: true })
  await click('Back to notes')
})

test('Ctrl+End moves to the end of a long note, and letters that are typed at once keep their order', async () => {
  await write('Walk', 'from the lake to the mill')
  await stored('to the mill')
  await user.page.evaluate(async () => {
    const { sessionId, finalText } = (await nuv.getSnapshot()).notes[0]!
    await nuv.updateNoteText({ sessionId, finalText: finalText + '<p>And so on.</p>'.repeat(3000) })
  })
  await user.page.waitForSelector('.tiptap[data-long]')
  await user.desktop.press('ctrl+End', 'x', 'y', 'z')
  await waitUntil('the text is stored', async () =>
    (await newestNote()).finalText.endsWith('<p>And so on.xyz</p>'),
  )
  await click('Back to notes')
})

test('the syntax help opens only once, and closes with its note', async () => {
  await write('Signs')
  await click('Syntax help')
  await click('Syntax help')
  const help = () => user.page.$$('.markdown-syntax-help')
  await waitUntil('one help panel is left', async () => (await help()).length === 1)
  await click('Back to notes')
  await waitUntil('the help panel is closed', async () => (await help()).length === 0)
})

test('a heading can be reached by keyboard alone, and Escape closes the open help before it leaves the note', async () => {
  await write('Trip', 'to the lake')
  await stored('to the lake')
  await user.page.evaluate(async () => {
    const { sessionId, finalText } = (await nuv.getSnapshot()).notes[0]!
    await nuv.updateNoteText({ sessionId, finalText: `${finalText}<h2>bags</h2><p>A tent</p>` })
  })
  await user.page.locator('.note-outline button').wait()
  await user.page.focus('.note-outline button')
  await user.desktop.press('Return', 'Tab', 'Tab', 'Return')
  await user.desktop.type('my ')
  await stored('<h2>my bags</h2>')

  await click('Syntax help')
  await shows('Markdown you can use')
  await user.desktop.press('Escape')
  await user.page.waitForSelector('::-p-text(Markdown you can use)', { hidden: true })
  await user.page.waitForSelector('.tiptap', { visible: true })
  await user.desktop.press('Escape')
  await shows('New note')
})

test('in a new note, a short dictation continues the paragraph of a long one', async () => {
  const sentence = 'we meet at three and have dinner in the old harbour'
  const long = [sentence, sentence, sentence].join(' and then ')
  await click('New note')
  await user.page.waitForSelector('.tiptap:focus')
  for (const text of [long, 'bring some bread']) {
    await user.beginToSpeak(text)
    await user.finish()
  }
  await stored(`<p>W${long.slice(1)}. Bring some bread.</p>`)
  await click('Back to notes')
})

test('the recording of a dictated note plays until the user switches to another page', async () => {
  await user.beginToSpeak('buy some bread')
  await user.finish('Left')
  await stored('Buy some bread.')
  await user.page.locator('::-p-text(Buy some bread.)').click()
  const speaker = await user.desktop.sound.record('speaker')
  await click('Play')
  await waitUntil('the recording is audible', () =>
    speaker.heard().samples.some(sample => Math.abs(sample) > 3000),
  )
  await speaker.stop()
  await click('History')
  await click('Notes')
  await user.page.waitForSelector('::-p-aria(Play)')
})
