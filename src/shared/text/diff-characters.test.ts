/*
 * Checks the segments of small differences, written with signs, and then the size at which the
 * detailed comparison is given up.
 */
import { expect, test } from 'vitest'
import { diffCharacters } from './diff-characters'

/** Marks deleted text with "-" and inserted text with "+". */
const written = (oldText: string, newText: string) =>
  diffCharacters(oldText, newText).map(
    ({ type, text }) => ({ equal: '', delete: '-', insert: '+' })[type] + text,
  )

test.each([
  ['', '', []],
  ['same', 'same', ['same']],
  ['x', '', ['-x']],
  ['', 'x', ['+x']],
  ['abc', 'abd', ['ab', '-c', '+d']],
  ['ab', 'ba', ['-a', 'b', '+a']],
  ['abcd', 'acbd', ['a', '-b', 'c', '+b', 'd']],
  ['aa', 'aaa', ['aa', '+a']],
  ['receive', 'recieve', ['rec', '-e', 'i', '+e', 've']],
  ['我们明天去公园', '我们后天去公园吧', ['我们', '-明', '+后', '天去公园', '+吧']],
  ['a👍b', 'a👎b', ['a', '-👍', '+👎', 'b']],
])('the difference from %j to %j', (oldText, newText, segments) =>
  expect(written(oldText, newText)).toEqual(segments),
)

test('a long changed part becomes one deletion and one insertion, however long the unchanged text around it is', () => {
  const around = 'x'.repeat(100_000)
  // The digits around this text differ between old and new, so the shared beginning and end stop
  // exactly at the changed part.
  const mixed = (length: number) => 'ab'.repeat(length).slice(0, length)
  const segments = (length: number) =>
    diffCharacters(`${around}1${mixed(length - 2)}2${around}`, `${around}3${mixed(509)}4${around}`).length
  // Both middles have 511 characters: 512 × 512 = 262,144 cells, just within the limit. One more
  // gives 513 × 512, which is beyond it.
  expect(segments(511)).toBe(7)
  expect(segments(512)).toBe(4)
})
