/*
 * Checks the pure functions that choose the terms, filters and contact names to show, with plain
 * data and no rendering.
 */
import { expect, test } from 'vitest'
import { userDictionarySchema } from '#shared/settings/schema'
import { dictionaryFilterTabs, dictionaryListView, findContactNames } from './dictionary-list'

/**
 * The schema fills in `enabled: true` where it is left out, so just Anna Karenina is paused.
 */
const entries = userDictionarySchema.parse([
  { canonical: 'Ann' },
  { canonical: 'Anna Karenina', enabled: false },
  { canonical: 'Bob' },
])
const full = userDictionarySchema.parse(Array.from({ length: 500 }, (_, index) => `term ${index}`))

test.each([
  ['all', ' ANN ', ['Ann', 'Anna Karenina']],
  ['disabled', '', ['Anna Karenina']],
  ['enabled', 'ann', ['Ann']],
] as const)('the filter "%s" with the search %j lists %j', (filter, search, expected) =>
  expect(dictionaryListView(entries, filter, search)).toMatchObject({
    rows: expected.map(canonical => ({ entry: { canonical } })),
  }),
)

// The filter is 'disabled' in all four cases. Bob is enabled and therefore hidden, but still
// counts as known.
test.each([
  ['a word that nobody has is offered', entries, ' Cy ', { query: 'Cy', quickAdd: 'Cy' }],
  ['one that the filter hides is not', entries, 'bob', { quickAdd: null }],
  ['nor what can be no term', entries, 'a=>b', { quickAdd: null }],
  ['nor any once the dictionary is full', full, 'Cy', { quickAdd: null }],
])('adding the searched word when nothing is found: %s', (_, dictionary, search, expected) =>
  expect(dictionaryListView(dictionary, 'disabled', search)).toMatchObject(expected),
)

test('when the last paused term is gone, the list shows all', () => {
  expect(dictionaryFilterTabs(entries, 'disabled')).toMatchObject({ active: 'disabled', enabledCount: 2 })
  // Ann alone is enabled, so the chosen 'disabled' gives way to 'all'; otherwise the list would
  // stay empty with no tab to leave it.
  const { active, tabs } = dictionaryFilterTabs([entries[0]!], 'disabled')
  expect([active, tabs.map(({ filter }) => filter)]).toEqual(['all', ['all']])
})

test('only the first 200 contact names are shown, and a search finds all others', () => {
  const names = Array.from({ length: 1000 }, (_, index) => `Person ${index}`)
  const { shown, hiddenCount } = findContactNames(names, ' ')
  expect([shown.length, hiddenCount]).toEqual([200, 800])
  // The search matches Person 99 and Person 990 to 999, 11 names from beyond and within the first
  // 200, and hides none.
  expect(findContactNames(names, 'person 99')).toEqual({
    shown: ['Person 99', ...names.slice(990)],
    hiddenCount: 0,
  })
})
