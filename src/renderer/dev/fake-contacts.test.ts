import { expect, test } from 'vitest'
import { generateFakeContactNames } from './fake-contacts'

test('however many mock names are wanted, they differ, and every fourth is English', () => {
  for (const count of [50, 500, 1000]) expect(new Set(generateFakeContactNames(count))).toHaveLength(count)
  const areEnglish = generateFakeContactNames(8).map(name => /^[A-Z][a-z]+ [A-Z][a-z]+$/.test(name))
  expect(areEnglish).toEqual([false, false, false, true, false, false, false, true])
})
