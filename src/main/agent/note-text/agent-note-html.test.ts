/*
 * Checks how notes are created, read, rewritten and renamed by comparing exact HTML. The rewriting
 * tests share one stored note that mixes a heading, pictures, a file card, a task and code, so
 * that a change to one of them shows whether the others survive.
 */
import { expect, test } from 'vitest'
import { agentNoteHtml, readableNoteHtml, renamedNoteHtml, rewrittenNoteHtml } from './agent-note-html'

// The first row covers Windows line breaks, an empty line and a name in angle brackets, which has
// to be escaped instead of parsed as a tag. In the last row the bold "Trip:" still counts as a
// repeated title, because the comparison ignores colons and formatting.
test.each([
  [
    { title: 'Trip', content: 'pack & go\r\n\n see <Anna>' },
    '<h1>Trip</h1><p>pack &amp; go</p><p>see &lt;Anna&gt;</p>',
  ],
  [{ title: 'R&D' }, '<h1>R&amp;D</h1><p></p>'],
  [{ content: ' ' }, '<p></p>'],
  [{ title: 'Trip', content: '# Travel\na' }, '<h1>Travel</h1><p>a</p>'],
  // A title that the model repeats at the beginning of the text appears only once.
  [{ title: 'Trip', content: 'Trip\npack' }, '<h1>Trip</h1><p>pack</p>'],
  [{ title: '# Trip', content: '**Trip:**\n- pack' }, '<h1>Trip</h1><ul><li><p>pack</p></li></ul>'],
])('the agent’s text %j becomes the note %j', (written, html) => expect(agentNoteHtml(written)).toBe(html))

const picture = '<img src="nuv-note-attachment://n/a.png" alt="a" class="note-att-image">'
const webPicture = '<img src="https://pasted.test/b.png" class="note-att-image">'
const card =
  '<div class="note-att-card" data-att-id="c" data-att-session="n" data-file-name="c.pdf" data-mime="application/pdf" data-size="3"><span class="note-att-card__icon">📎</span></div>'
const task = (isDone: boolean) =>
  `<li data-checked="${isDone}" data-type="taskItem"><label><input type="checkbox"><span></span></label><div><p>milk</p></div></li>`
/**
 * The asterisks are literal text here and must not turn into bold type, and the line break and
 * indentation inside the code must survive.
 */
const stored = `<h1>Shop</h1><p>**by** <a href="https://shop.test" title="t">bus</a></p>${picture}<ul data-type="taskList">${task(false)}</ul>${card}<p></p>${webPicture}<pre><code>a

  **b**</code></pre>`

test('the agent can write back the HTML that it has read with one change, and the rest of the note stays', () => {
  const html = readableNoteHtml(stored)
  // The label and checkbox serve only the editor; the state of the task stays readable in
  // data-checked.
  expect(html).toContain('<li data-checked="false" data-type="taskItem"><p>milk</p></li>')
  expect(rewrittenNoteHtml(stored, { content: html })).toBe(html)
  const ticked = html.replace('"false"', '"true"')
  expect(rewrittenNoteHtml(stored, { content: ticked })).toBe(ticked)
  // A file whose markup the model has shortened gets its original markup back.
  const shortened = ticked.replace(card, '<div data-att-id="c">c.pdf</div>')
  // The shortened card keeps just its data-att-id, which is enough to find the original.
  expect(rewrittenNoteHtml(stored, { content: shortened })).toBe(ticked)
})

test('a note that the agent rewrites as plain text keeps its heading, pictures and files', () => {
  // The backslashes keep the asterisks literal. The link and the code block are absent from the
  // new text and disappear, unlike the heading, pictures and file.
  expect(rewrittenNoteHtml(stored, { content: '\\*\\*by\\*\\* bus\n- [x] milk' })).toBe(
    `<h1>Shop</h1><p>**by** bus</p>${picture}<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>milk</p></li></ul>${card}${webPicture}`,
  )
  // A note without a heading doesn't gain one.
  expect(rewrittenNoteHtml('<p>teh old text</p>', { content: 'the old text' })).toBe('<p>the old text</p>')
})

// In a replacement string, `$&` would insert the matched text, so this title shows that it is
// taken literally.
test.each([
  ['<h1>Old <em>one</em></h1><p>a</p>', '<h1>New &amp; $&amp;</h1><p>a</p>'],
  ['<p>dictated</p>', '<h1>New &amp; $&amp;</h1><p>dictated</p>'],
  ['<p>New &amp; $&amp;</p><p>a</p>', '<h1>New &amp; $&amp;</h1><p>a</p>'],
  ['plain *words*', '<h1>New &amp; $&amp;</h1><p>plain <em>words</em></p>'],
])('the note %j becomes %j under a new title', (note, renamed) =>
  expect(renamedNoteHtml(note, 'New & $&')).toBe(renamed),
)

test('a long note can only be rewritten part by part', () => {
  // About 45,900 characters of paragraphs, enough for three parts.
  const lines = Array.from({ length: 1000 }, (_, line) => `<p>line ${line} ${'.'.repeat(30)}</p>`)
  const long = `<h1>Diary</h1>${lines.join('')}`
  expect(() => rewrittenNoteHtml(long, { content: 'short' })).toThrow('This note has 3 parts')
  expect(() => rewrittenNoteHtml(long, { content: 'short', part: 4 })).toThrow('1 to 3')
  const changed = rewrittenNoteHtml(long, { content: 'short', part: 2 })
  // The first and last lines frame the new text, so parts 1 and 3 are still there.
  expect(changed).toMatch(/^<h1>Diary<\/h1><p>line 0 .*<p>short<\/p>.*<p>line 999 \.+<\/p>$/s)
  // Part 2 has no heading of its own, so none may be added in the middle of the note.
  expect(changed.match(/<h1>/g)).toHaveLength(1)
})
