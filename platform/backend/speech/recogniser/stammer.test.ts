import { expect, test } from 'vitest'
import { withoutRepeatedEnd } from './stammer'

test.each([
  [1, 'Go for it. Go for it.', 'Go for it'],
  [1, 'And Mr. John Dad, Mr. John Dad, Mr. John D', 'And Mr. John Dad'],
  [1, '33-4-33-4-4-4-4-4', '33-4-33-4'],
  [1, '我们今天今天', '我们今天'],
  [1, 'Go forward ten metres.', 'Go forward ten metres.'],
  [1, '', ''],
  [6, 'No, no, no, no!', 'No, no, no, no!'],
  [6, `We met${' and then'.repeat(30)}`, 'We met and then'],
])('where words may occur %i times in a row, %j becomes %j', (allowed, heard, text) => {
  expect(withoutRepeatedEnd(heard, allowed)).toBe(text)
})
