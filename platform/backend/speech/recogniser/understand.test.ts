import { expect, test } from 'vitest'
import { SAMPLE_RATE, understand } from './understand'

test.each([
  ['nothing', '', 'We meet at three.', 'We meet at three.'],
  [
    'a sentence again and again',
    'We meet. We meet. We meet. We meet.',
    'We meet at three.',
    'We meet at three.',
  ],
  ['nothing but repetitions', 'We meet. We meet. We meet. We meet.', '', 'We meet'],
  ['the same twice', 'No, no, no, no, no, no!', 'No, no, no, no, no, no!', 'No, no, no, no, no, no!'],
  ['what somebody can have said', 'We meet at three.', 'We meat.', 'We meet at three.'],
])('a model that hears %s in a second', (_, withSilence, without, text) => {
  const read = (sound: Float32Array) => (sound.at(-1) === 0 ? withSilence : without)
  expect(understand(read, new Float32Array(SAMPLE_RATE).fill(0.1), true)).toBe(text)
})
