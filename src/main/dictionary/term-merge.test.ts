/*
 * Checks the two merges that a synchronisation consists of: first the lists of terms are merged
 * against their last common state, then the result is taken over into the dictionary with its
 * entries. The examples pin down who wins in a conflict and what an entry keeps. The property test
 * chains both merges for two computers and one account, and expects all three to agree in the end.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { newDictionaryEntry } from '#shared/dictionary/import'
import { dictionaryTermsForSync } from '#shared/dictionary/terms'
import type { UserDictionary } from '#shared/settings/schema'
import { mergeDictionaryEntries, mergeTermsThreeWay } from './term-merge'

// The columns are base, remote, local and result. In the second case 'a' was deleted remotely and
// 'b' locally, so of the base only 'c' is left, followed by the remote 'e' and the local 'd'.
test.each([
  ['without a past nothing is deleted', [], ['b', 'a'], ['a', 'c'], ['b', 'a', 'c']],
  ['both sides add and delete', ['a', 'b', 'c'], ['b', 'c', 'e'], ['a', 'c', 'd'], ['c', 'e', 'd']],
  ['an emptied dictionary spares only what came since', ['a', 'b'], ['a', 'b', 'c'], [], ['c']],
  ['a new spelling counts, whoever has it', ['ann', 'bob'], ['ann', 'Bob'], ['Ann', 'bob'], ['Ann', 'Bob']],
  ['of two first spellings the remote one stays', [], ['ANN'], ['Ann'], ['ANN']],
])('%s', (_, base, remote, local, merged) => expect(mergeTermsThreeWay(base, remote, local)).toEqual(merged))

test('merging keeps the order, the hit counts and the disabled terms of the dictionary', () => {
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
  // 'off' stays because it is disabled, while 'gone' is enabled and missing from the account, so
  // it goes. 'back' is enabled again, since the account has it.
  expect(mergeDictionaryEntries(dictionary, ['new', 'Ann', 'back', 'kept'], now)).toEqual([
    dictionary[0],
    dictionary[1],
    entry('Ann', { updatedAt: now }),
    entry('back', { updatedAt: now }),
    newDictionaryEntry('new', now),
  ])
})

test('whatever is edited at two computers, both and the account end up with the same terms', () => {
  const termsOf = (dictionary: UserDictionary) => dictionaryTermsForSync(dictionary).entries
  // So few words, some differing only in capitals, make the edits collide often.
  const edit = fc.record({
    at: fc.constantFrom(0, 1),
    does: fc.constantFrom('add', 'disable', 'delete', 'synchronise'),
    word: fc.constantFrom('a', 'A', 'b', 'B', 'c'),
  })
  fc.assert(
    fc.property(fc.array(edit), edits => {
      const computers = [0, 1].map(() => ({ dictionary: [] as UserDictionary, base: [] as string[] }))
      let account: string[] = []
      // Three closing rounds are needed: the first computer sends its edits, the second adds its
      // own, and the first then fetches those.
      for (const { at, does, word } of [
        ...edits,
        ...[0, 1, 0].map(at => ({ at, does: 'synchronise', word: '' })),
      ]) {
        const computer = computers[at]!
        if (does === 'synchronise') {
          account = mergeTermsThreeWay(computer.base, account, termsOf(computer.dictionary))
          computer.dictionary = mergeDictionaryEntries(computer.dictionary, account)
          // The merged list becomes the new base. With an older one, the next merge would take
          // settled changes for new ones.
          computer.base = account
        } else {
          const others = computer.dictionary.filter(
            entry => entry.canonical.toLowerCase() !== word.toLowerCase(),
          )
          // 'disable' also puts in a disabled entry when the word was not there before.
          const entry = { ...newDictionaryEntry(word), enabled: does === 'add' }
          computer.dictionary = does === 'delete' ? others : [entry, ...others]
        }
      }
      // Sorted, because each dictionary keeps an order of its own.
      for (const { dictionary } of computers) expect(termsOf(dictionary).sort()).toEqual([...account].sort())
    }),
  )
})
