/*
 * Checks how mergeContacts combines an import with the stored contacts, with a fixed time in place
 * of the clock; each case names just the fields it is about.
 */
import { expect, test } from 'vitest'
import { mergeContacts } from './system-contacts'

/**
 * 'BOB' meets 'bob' in the cases, which shows that capitals don't matter.
 */
const stored = { enabled: true, names: ['Ann'], removedNames: ['BOB', 'Gone'], importedAt: 'before' }

test.each([
  ['new names come in, removed ones stay out', stored, ['Ann', 'bob', 'Cy'], { names: ['Ann', 'Cy'] }],
  ['a removed name that left the contacts is forgotten', stored, ['bob'], { removedNames: ['BOB'] }],
  [
    'the first import switches them on',
    { ...stored, enabled: false, importedAt: '' },
    ['Cy'],
    { enabled: true },
  ],
  ['later ones leave the switch as it is', { ...stored, enabled: false }, ['Cy'], { enabled: false }],
  ['no name left switches them off', stored, ['Bob'], { enabled: false, importedAt: 'before' }],
])('%s', (_, contacts, imported, expected) =>
  expect(mergeContacts(contacts, imported, 'now')).toMatchObject(expected),
)
