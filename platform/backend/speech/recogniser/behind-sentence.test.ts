import { expect, test } from 'vitest'
import { behindSentence } from './behind-sentence'

test.each([
  ['I went home.', 'I went home. Then I slept well', 'Then I slept well'],
  ['We meet at the.', 'We meet at the office at three.', null],
  ['We meet at the.', 'We meet at the. At', null],
  ['Go ten metres.', 'Go 10 meters. Go metres. And then stop there', 'And then stop there'],
  ['No. I went home.', 'No, I went home, and then I slept.', null],
  ['我们开会。', '我们开会。三点在办公室', '三点在办公室'],
])('what was heard as %j and then as %j', (sentence, heardMore, next) => {
  expect(behindSentence(sentence, heardMore)).toBe(next)
})
