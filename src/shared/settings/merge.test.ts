/*
 * Tests the three-way merge of settings and of dictionaries against a rule simpler than the merge
 * itself: where draft and base agree, the stored value must come out, otherwise the draft's.
 * fast-check generates the three sides independently from a few values each, so that equal and
 * differing sides both come up. Fixed examples cover what this rule leaves open, namely the order
 * of terms and the place of added ones.
 */
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { mergeDictionary, mergeSettings } from './merge'
import { DEFAULT_SETTINGS, type UserDictionaryEntry } from './schema'

const createdAt = '2026-01-02T03:04:05.678Z'
const entry = (canonical: string, hitCount = 0): UserDictionaryEntry => ({
  alias: null,
  canonical,
  enabled: true,
  source: 'manual',
  createdAt,
  updatedAt: createdAt,
  hitCount,
})

/** The value that a merge must give a field or term: the user's change, otherwise the stored value. */
const expected = <Value>(draft: Value, base: Value, stored: Value) =>
  JSON.stringify(draft) === JSON.stringify(base) ? stored : draft

describe('a draft and newer stored settings', () => {
  test('are merged by key: a change of the user wins, all else is as stored', () => {
    const settings = fc
      .record({
        theme: fc.constantFrom('light' as const, 'dark' as const),
        asrSceneId: fc.constantFrom(null, 'medical'),
        setupCompleted: fc.boolean(),
        systemContacts: fc
          .subarray(['Ann', 'Bo'])
          .map(names => ({ ...DEFAULT_SETTINGS.systemContacts, names })),
      })
      .map(changes => ({ ...DEFAULT_SETTINGS, ...changes }))
    fc.assert(
      fc.property(settings, settings, settings, (draft, base, stored) => {
        const merged = mergeSettings(draft, base, stored)
        for (const key of ['theme', 'asrSceneId', 'setupCompleted', 'systemContacts'] as const) {
          expect(merged[key]).toEqual(expected<unknown>(draft[key], base[key], stored[key]))
        }
        // Once merged, a second merge with the stored settings as base finds nothing to take over,
        // so it must return the very same object and not an equal copy.
        expect(mergeSettings(merged, stored, stored)).toBe(merged)
      }),
    )
  })

  test('have their dictionaries merged by term, also when the user has changed the dictionary', () => {
    const withTerms = (...terms: string[]) => ({
      ...DEFAULT_SETTINGS,
      dictionary: terms.map(term => entry(term)),
    })
    // Both sides differ from the base, so neither shortcut of `mergeDictionary` applies: "mine" is
    // kept as new, "old" comes from the stored side and "theirs" is appended.
    const merged = mergeSettings(withTerms('mine', 'old'), withTerms('old'), withTerms('old', 'theirs'))
    expect(merged).toEqual(withTerms('mine', 'old', 'theirs'))
  })
})

describe('a dictionary changed on both sides', () => {
  test.each([
    ['an edit stays, an addition arrives', ['A', 'B*'], ['A', 'B'], ['A', 'N'], ['A', 'B*', 'N']],
    ['a deletion arrives', ['A', 'B', 'M'], ['A', 'B'], ['A'], ['A', 'M']],
    ['a deletion stays', ['B'], ['A', 'B'], ['A', 'B', 'N'], ['B', 'N']],
    ['the same term added twice is the own one', ['A', 'n*'], ['A'], ['N', 'A'], ['A', 'n*']],
  ])('%s', (_, draft, base, stored, merged) => {
    // The star marks an edited entry: it is cut from the term but counts in the length, so "B*"
    // gives the term B with `hitCount` 2 and "B" gives it with 1.
    const dictionary = (terms: string[]) => terms.map(term => entry(term.replace('*', ''), term.length))
    expect(mergeDictionary(dictionary(draft), dictionary(base), dictionary(stored))).toEqual(
      dictionary(merged),
    )
  })

  test('keeps the user’s change of a term, else the stored entry, and has each term once', () => {
    const dictionary = fc.uniqueArray(
      fc.tuple(fc.constantFrom('a', 'b', 'c', 'd'), fc.nat(2)).map(([term, hits]) => entry(term, hits)),
      { selector: ({ canonical }) => canonical },
    )
    fc.assert(
      fc.property(dictionary, dictionary, dictionary, (draft, base, stored) => {
        const merged = mergeDictionary(draft, base, stored)
        for (const term of ['a', 'b', 'c', 'd']) {
          const find = (entries: UserDictionaryEntry[]) =>
            entries.filter(({ canonical }) => canonical === term)
          // Compares lists of entries, not single ones: an empty list stands for a deleted or
          // absent term, and a term that came out twice would make the list too long.
          expect(find(merged)).toEqual(expected(find(draft), find(base), find(stored)))
        }
      }),
    )
  })
})
