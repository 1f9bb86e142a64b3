import { expect, test } from 'vitest'
import { dictionaryTermsForSync, validateDictionaryTerm } from './terms'

test.each([
  [' Nuvra ', 'Nuvra'],
  ['x'.repeat(32), 'x'.repeat(32)],
  ['x'.repeat(33), null],
  ['two\twords', null],
  ['term\n', null],
  ['a=>b', null],
  ['  ', null],
  [7, null],
])('%j is accepted as the term %j', (value, term) => expect(validateDictionaryTerm(value)).toBe(term))

test('terms to synchronise are enabled, distinct and in their first spelling', () => {
  const entry = (canonical: string, enabled = true) => ({ canonical, enabled })
  expect(
    dictionaryTermsForSync([
      'Alpha',
      entry('alpha'),
      'x＝>Beta',
      'a=>b=>c',
      entry('off', false),
      entry(' Gamma '),
    ]),
  ).toEqual({ entries: ['Alpha', 'Beta', 'Gamma'], dropped: 1 })
})
