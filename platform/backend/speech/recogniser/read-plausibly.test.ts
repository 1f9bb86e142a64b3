import { expect, test } from 'vitest'
import { readPlausibly } from './read-plausibly'
import { SAMPLE_RATE } from './windows'

const sentence = 'We meet at three.'
const twice = `${sentence} ${sentence}`

test.each([
  ['nothing', '', sentence, sentence],
  ['a sentence twice', twice, sentence, sentence],
  ['more than anybody says', `${twice} ${sentence}`, '', 'We meet at three'],
  ['the same with any ending', 'No, no, no, no, no!', 'No, no, no, no, no!', 'No, no, no, no, no!'],
  ['what somebody can have said', sentence, 'We meat.', sentence],
])('the more likely text is used when a model hears %s in two seconds', (_, withSilence, without, text) => {
  const read = (sound: Float32Array) => (sound.at(-1) === 0 ? withSilence : without)
  expect(readPlausibly(read, new Float32Array(2 * SAMPLE_RATE).fill(0.1), true)).toBe(text)
})
