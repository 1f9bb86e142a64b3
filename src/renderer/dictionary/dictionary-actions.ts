/*
 * Joins three groups of actions over the same collaborators into one flat object; if two groups
 * shared a name, the later one would win.
 */
import type { DictionaryCollaborators } from './collaborators'
import { contactsActions } from './contacts-actions'
import { importActions } from './import-actions'
import { termActions } from './term-actions'

export type DictionaryActions = ReturnType<typeof dictionaryActions>

export function dictionaryActions(collaborators: DictionaryCollaborators) {
  return {
    ...termActions(collaborators),
    ...importActions(collaborators),
    ...contactsActions(collaborators),
  }
}
