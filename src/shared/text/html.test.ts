import { expect, test } from 'vitest'
import { countNonSpaceChars, htmlToPlainText, htmlToSingleLineText, stripAttachmentMarkup } from './html'

const card =
  '<div class="note-att-card" data-att-id="1"><div><span class="note-att-card__icon">📎</span></div></div>'
const image = '<IMG src="x" class="big note-att-image" />'

test.each([
  ['<h1>Title</h1><p>one<BR />two</p><p></p><p></p><ul><li>a</li><li>b</li></ul>', 'Title\none\ntwo\n\na\nb'],
  ['<ul><li><p>a</p><ol><li><p>b</p></li></ol></li><li><p>c</p></li></ul><p>d</p>', 'a\nb\nc\nd'],
  [`<p>before</p>${card}<p>after</p>${image}`, 'before\nafter'],
  ['<p>a</p ><p>b</p>', 'ab'],
  ['<p>R&amp;D&nbsp;&lt;b&gt; &quot;&#39;</p>', `R&D <b> "'`],
  ['<p>&amp;lt;</p><p>&nbsp;</p>', '&lt;'],
])('the plain text of %j', (html, text) => expect(htmlToPlainText(html)).toBe(text))

test('the preview of a note stands on one line', () =>
  expect(htmlToSingleLineText('<p>one&nbsp; two</p><p>three</p>')).toBe('one two three'))

const unclosedCard = '<div class="note-att-card"><div></div>'
const otherBox = '<div class="note-att-card__part">x</div>'

test.each([
  ['each card and each image is replaced once', `a${card}b${card}${image}`, 'a$&b$&$&'],
  ['a card that never ends stays, with all after it', card + unclosedCard + card, `$&${unclosedCard}${card}`],
  ['a part of a card is no card', otherBox, otherBox],
])('%s', (_, html, expected) => expect(stripAttachmentMarkup(html, '$&')).toBe(expected))

test('characters are counted as people see them, without blanks', () =>
  expect(countNonSpaceChars(' 你\u3000好\n𝒳 ')).toBe(3))
