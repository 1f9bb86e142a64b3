import { expect, test } from 'vitest'
import { spokenSentence } from './demo-sentences'

test.each([
  ['auto', 'zh', '这个方案'],
  ['auto', 'en', 'Could you'],
  ['de', 'en', 'Kannst du'],
  ['ne', 'en', 'Could you'],
] as const)('who speaks "%s" and reads %s says "%s…"', (speech, reading, start) => {
  expect(spokenSentence(speech, reading).startsWith(start)).toBe(true)
})
