/*
 * Checks how attachment markup in note HTML is replaced, and how characters are counted, on small
 * hand-made samples.
 */
import { expect, test } from 'vitest'
import { countNonSpaceChars, stripAttachmentMarkup } from './html'

const card =
  '<div class="note-att-card" data-att-id="1"><div><span class="note-att-card__icon">📎</span></div></div>'
const image = '<IMG src="x" class="big note-att-image" />'

/**
 * With two start tags and one end tag, the depth never returns to 0, even when a complete card
 * follows.
 */
const unclosedCard = '<div class="note-att-card"><div></div>'
const otherBox = '<div class="note-att-card__part">x</div>'

// Given to `replace` as a string, `$&` would insert the match; the rows expect it literally.
test.each([
  ['each card and each image is replaced once', `a${card}b${card}${image}`, 'a$&b$&$&'],
  ['a card that never ends stays, with all after it', card + unclosedCard + card, `$&${unclosedCard}${card}`],
  ['a part of a card is no card', otherBox, otherBox],
])('%s', (_, html, expected) => expect(stripAttachmentMarkup(html, '$&')).toBe(expected))

// Of 8 UTF-16 units, four blanks and the first half of 𝒳 are subtracted.
test('characters are counted as people see them, without blanks', () =>
  expect(countNonSpaceChars(' 你\u3000好\n𝒳 ')).toBe(3))
