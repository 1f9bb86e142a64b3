/** The rows of a list that are ticked, while the user picks several. */
export type ListSelection = { phase: 'off' } | { phase: 'on'; ids: ReadonlySet<string> }

export type ListSelectionAction =
  | { type: 'selection.toggleMode' }
  | { type: 'selection.toggleOne'; sessionId: string }
  | { type: 'selection.toggleAll'; visibleIds: string[] }
  | { type: 'selection.clear' }

export const NO_SELECTION: ListSelection = { phase: 'off' }

const selectionOf = (ids: Iterable<string>): ListSelection => ({ phase: 'on', ids: new Set(ids) })

/** An action that changes nothing gives back the same selection. */
export function changeSelection(selection: ListSelection, action: ListSelectionAction): ListSelection {
  // This is the one action that has an effect while the phase is `off`. Leaving the mode drops the
  // ticked ids, so entering it again starts with none.
  if (action.type === 'selection.toggleMode') return selection.phase === 'on' ? NO_SELECTION : selectionOf([])
  if (selection.phase === 'off') return selection
  const { ids } = selection
  switch (action.type) {
    case 'selection.toggleOne': {
      const { sessionId } = action
      // The old set stays as it was, so a comparison by identity notices the change.
      return selectionOf(ids.has(sessionId) ? [...ids].filter(id => id !== sessionId) : [...ids, sessionId])
    }
    case 'selection.toggleAll': {
      const { visibleIds } = action
      const areAllSelected = visibleIds.length > 0 && visibleIds.every(id => ids.has(id))
      // The result replaces the ticked ids instead of adding to them: with a and b ticked but b
      // and c visible, b and c are ticked afterwards.
      return selectionOf(areAllSelected ? [] : visibleIds)
    }
    // Clearing keeps the user in the selection mode, with nothing ticked.
    case 'selection.clear':
      return ids.size > 0 ? selectionOf([]) : selection
  }
}

/** The same selection unless some of it is gone. */
export function withoutGone(selection: ListSelection, validIds: ReadonlySet<string>): ListSelection {
  if (selection.phase === 'off') return selection
  const valid = [...selection.ids].filter(id => validIds.has(id))
  // Filtering can only shorten the list, so equal lengths mean that no id was removed.
  return valid.length === selection.ids.size ? selection : selectionOf(valid)
}
