/*
 * Checks the three conversions of note HTML: the bare words, the text with list signs and file
 * names, and the single line.
 */
import { expect, test } from 'vitest'
import { renderNoteMarkdown } from '../notes/markdown-renderer'
import { htmlToPlainText, htmlToSingleLineText, htmlToText } from './html-to-text'

const card =
  '<div class="note-att-card" data-att-id="1"><span>📎</span><span><span>a.pdf</span><span></span></span></div>'
/**
 * The capital letters, the second class and the closing slash make sure that attachments are
 * recognized in such spellings too.
 */
const image = '<IMG src="x" class="big note-att-image" />'

// References are decoded exactly once: `&amp;lt;` becomes `&lt;`, not `<`. The last case has no
// tags, so its line breaks stay, though its references are decoded.
test.each([
  ['<h1>Title</h1><p>one<BR />two</p><p></p><p></p><ul><li>a</li><li>b</li></ul>', 'Title\none\ntwo\n\na\nb'],
  ['<ul><li><p>a</p><ol><li><p>b</p></li></ol></li><li><p>c</p></li></ul><p>d</p>', 'a\nb\nc\nd'],
  [`<p>before</p>${card}<p>after</p>${image}`, 'before\nafter'],
  ['<p>R&amp;D&nbsp;&lt;b&gt; &quot;&#39;</p>', `R&D <b> "'`],
  ['<p>&amp;lt;</p><p>&nbsp;</p>', '&lt;'],
  [' an old\n\nnote &amp; 1 < 2 ', 'an old\n\nnote & 1 < 2'],
])('the plain text of %j', (html, text) => expect(htmlToPlainText(html)).toBe(text))

// Text below an item is indented by the width of its sign, four columns for "10. ". An empty table
// cell still gets its tab. Plain text keeps even its references here.
test.each([
  [
    'a list keeps its signs',
    '<p>a</p><ol start="9"><li><p>b</p></li><li><p>c</p><ul><li><p>d<br>e</p></li></ul><p>f</p></li></ol><p>g</p>',
    'a\n9. b\n10. c\n    - d\n      e\n    f\ng',
  ],
  [
    'a task keeps its tick',
    '<ul data-type="taskList"><li data-checked="true" data-type="taskItem"><label><input type="checkbox"></label><div><p>a</p></div></li><li data-checked="false" data-type="taskItem"><p></p></li></ul>',
    '- [x] a\n- [ ]',
  ],
  [
    'a table has its rows, as spreadsheets take them',
    '<table>\n<tr>\n<th><p>a</p><p>b</p></th>\n<th><p></p></th>\n<th>c</th>\n</tr>\n<tr><td><ul><li><p>1</p></li><li>2</li></ul><p>3</p></td></tr></table>',
    'a b\t\tc\n- 1 - 2 3',
  ],
  ['code stays as it is', '<pre><code>  a\n\n\n    b &lt; c\n</code></pre><p>d</p>', '  a\n\n\n    b < c\nd'],
  ['a file has its name', `${card}<p>a</p>${image}`, '📎a.pdf\na'],
  ['plain text comes back as it is', ' 1 < 2\n&amp; <b>', ' 1 < 2\n&amp; <b>'],
])('%s', (_, html, text) => expect(htmlToText(html)).toBe(text))

test('dictated Markdown that was stored as HTML becomes the same text again', () => {
  const written = 'Shopping:\n1. milk\n   - fresh\n2. eggs\n\n\u3000二\n\n- [x] 2*3*4'
  // Paragraphs come back without the empty line between them, hence the replacement.
  expect(htmlToText(renderNoteMarkdown(written))).toBe(written.replaceAll('\n\n', '\n'))
})

// `\s` also matches the no-break space, so it and the blank after it become one.
test('the preview of a note is a single line', () =>
  expect(htmlToSingleLineText('<p>one&nbsp; two</p><p>three</p>')).toBe('one two three'))
