/*
 * Checks that a computed change, applied to the old text, gives the new one, for random short
 * texts and one long text.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { changeOfText, changeText } from './text-change'

/**
 * The three emojis share their first UTF-16 unit, so a common prefix can end in the middle of a
 * character.
 */
const anyText = fc
  .array(fc.constantFrom('a', 'b', '中', '😀', '😁', '🙀'), { maxLength: 8 })
  .map(characters => characters.join(''))

test('a change turns any text into any other, and never splits a character', () => {
  fc.assert(
    fc.property(anyText, anyText, (before, after) => {
      const change = changeOfText(before, after)
      expect(changeText(before, change)).toBe(after)
      // Half a character would come back from UTF-8 as U+FFFD, and the texts would differ.
      expect(Buffer.from(change.inserted).toString()).toBe(change.inserted)
    }),
  )
})

test('typing one character in a long text makes a change of one character', () => {
  const text = 'a long text '.repeat(1000)
  expect(changeOfText(text, `${text.slice(0, 600)}!${text.slice(600)}`)).toEqual({
    start: 600,
    removed: 0,
    inserted: '!',
  })
})
