/*
 * Checks which example spokenSentence picks. Neither auto nor ne has a sentence, so both use the
 * interface language.
 */
import { expect, test } from 'vitest'
import { spokenSentence } from './demo-sentences'

test.each([
  ['auto', 'zh', '这个方案'],
  ['auto', 'en', 'Could you'],
  ['de', 'en', 'Kannst du'],
  ['ne', 'en', 'Could you'],
] as const)('for speech in "%s" and the interface in %s, the example is "%s…"', (speech, reading, start) => {
  expect(spokenSentence(speech, reading).startsWith(start)).toBe(true)
})
