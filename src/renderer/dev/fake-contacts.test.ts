/*
 * Checks that the generated names are unique at three sizes, and that the fourth and eighth of
 * eight names are English.
 */
import { expect, test } from 'vitest'
import { generateFakeContactNames } from './fake-contacts'

test('mock names are all different, and every fourth is English', () => {
  for (const count of [50, 500, 1000]) expect(new Set(generateFakeContactNames(count))).toHaveLength(count)
  const areEnglish = generateFakeContactNames(8).map(name => /^[A-Z][a-z]+ [A-Z][a-z]+$/.test(name))
  expect(areEnglish).toEqual([false, false, false, true, false, false, false, true])
})
