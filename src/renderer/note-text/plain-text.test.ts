import { expect, test } from 'vitest'
import { notePlainText, noteTitleLine } from './plain-text'

const CARD =
  '<div class="note-att-card" data-att-id="1"><span class="note-att-card__icon">📎</span><span class="note-att-card__meta"><span class="note-att-card__name">a.pdf</span></span></div>'

test.each([
  // Columns: stored text of the note, plain text, title.
  [' plain\ntext ', 'plain\ntext', 'plain'],
  ['<p></p><h1>a</h1><p></p><p></p><p>b<br>c</p>', 'a\n\nb\nc', 'a'],
  [`${CARD}<img class="note-att-image" src="x">`, '', ''],
  [
    '<p>&#x1F600;&#128512;&AMP;&apos;&#x110000;&copy;</p>',
    "😀😀&'&#x110000;&copy;",
    "😀😀&'&#x110000;&copy;",
  ],
  ['<p>&amp;lt;b&gt;</p>', '&lt;b>', '&lt;b>'],
])('plain text and title of %j', (body, plain, title) => {
  expect([notePlainText(body), noteTitleLine(body)]).toEqual([plain, title])
})
