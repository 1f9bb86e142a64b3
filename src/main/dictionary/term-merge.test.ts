import { expect, test } from 'vitest'
import { newDictionaryEntry } from '#shared/dictionary/import'
import { mergeDictionaryEntries, mergeTermsThreeWay } from './term-merge'

test.each([
  ['without a past nothing is deleted', [], ['b', 'a'], ['a', 'c'], ['b', 'a', 'c']],
  ['both sides add and delete', ['a', 'b', 'c'], ['b', 'c', 'e'], ['a', 'c', 'd'], ['c', 'e', 'd']],
  ['an emptied dictionary spares only what came since', ['a', 'b'], ['a', 'b', 'c'], [], ['c']],
  ['a new spelling counts, whoever has it', ['ann', 'bob'], ['ann', 'Bob'], ['Ann', 'bob'], ['Ann', 'Bob']],
  ['of two first spellings the remote one stays', [], ['ANN'], ['Ann'], ['ANN']],
])('%s', (_, base, remote, local, merged) => expect(mergeTermsThreeWay(base, remote, local)).toEqual(merged))

test('the dictionary keeps its order, its figures and what is switched off', () => {
  const old = '2026-01-01T00:00:00.000Z'
  const now = '2026-01-02T00:00:00.000Z'
  const entry = (canonical: string, more = {}) => ({
    ...newDictionaryEntry(canonical, old),
    hitCount: 3,
    ...more,
  })
  const dictionary = [
    entry('off', { enabled: false }),
    entry('kept'),
    entry('gone'),
    entry('ann'),
    entry('back', { enabled: false }),
  ]
  expect(mergeDictionaryEntries(dictionary, ['new', 'Ann', 'back', 'kept'], now)).toEqual([
    dictionary[0],
    dictionary[1],
    entry('Ann', { updatedAt: now }),
    entry('back', { updatedAt: now }),
    newDictionaryEntry('new', now),
  ])
})
