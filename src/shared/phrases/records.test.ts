import { describe, expect, test } from 'vitest'
import { normalizeGroupName, normalizePhraseShortcut, normalizePhraseText } from './records'
import { phraseReorderRequestSchema, phraseUpdateRequestSchema } from './requests'

describe('phrase texts', () => {
  test.each([
    ['\u3000hello\n', 'hello'],
    ['x'.repeat(10_000), 'x'.repeat(10_000)],
    ['x'.repeat(10_001), null],
    ['  \t ', null],
    ['a\0b', null],
  ])('%j is stored as %j', (typed, stored) => expect(normalizePhraseText(typed)).toBe(stored))

  test('a group name has 100 characters at most', () => {
    expect(normalizeGroupName(` ${'n'.repeat(100)} `)).toBe('n'.repeat(100))
    expect(normalizeGroupName('n'.repeat(101))).toBeNull()
  })

  test.each([
    [undefined, null],
    [' \0 ', null],
    ['\0 sig ', 'sig'],
    ['c'.repeat(300), 'c'.repeat(256)],
  ])('the input code %j is stored as %j', (typed, stored) =>
    expect(normalizePhraseShortcut(typed)).toBe(stored),
  )
})

test('an update can change single fields, and ids of another form than the back end’s are refused', () => {
  expect(phraseUpdateRequestSchema.parse({ id: 'a', shortcut: null })).toEqual({ id: 'a', shortcut: null })
  expect(phraseUpdateRequestSchema.safeParse({ id: 'a/b' }).success).toBe(false)
  expect(phraseReorderRequestSchema.safeParse({ id: 'a', orderedIds: ['x'.repeat(65)] }).success).toBe(false)
})
