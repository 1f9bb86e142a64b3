import { expect, test } from 'vitest'
import { parseBatchPhrases } from './batch-lines'

test.each([
  ['上海市浦东新区\tdz', '上海市浦东新区', 'dz'],
  ['\t all text', 'all text', null],
  ['a\tb\tc', 'a\tb', 'c'],
  ['  \tdz', 'dz', null],
  ['no code\t ', 'no code', null],
])('the line %j becomes the phrase %j with the input code %j', (line, text, shortcut) =>
  expect(parseBatchPhrases(line).items).toEqual([{ text, shortcut }]),
)

test('blank lines are ignored, and other lines without a valid phrase are counted', () => {
  expect(parseBatchPhrases('one\r\n \nt\0o\n\nthree')).toEqual({
    items: [
      { text: 'one', shortcut: null },
      { text: 'three', shortcut: null },
    ],
    skippedInvalid: 1,
  })
})
