// The state that the lists of notes and of the history have in common: the search, the number of rows
// rendered so far, the selection, and the question before an action like a deletion.

/** The selected rows, while the user is selecting rows. */
export type ListSelection = { phase: 'off' } | { phase: 'on'; ids: ReadonlySet<string> }

/** The action that the user is asked to confirm, and whether it is already running. */
export type ConfirmState<Deed> = { phase: 'closed' } | { phase: 'open' | 'submitting'; action: Deed }

export interface ListState<Deed> {
  query: string
  selection: ListSelection
  confirm: ConfirmState<Deed>
  /** How many rows are rendered. More follow when the user scrolls to the end. */
  visibleCount: number
}

export type ListAction<Deed> =
  | { type: 'query.set'; query: string }
  | { type: 'page.loadMore'; total: number }
  | { type: 'selection.toggleMode' }
  | { type: 'selection.toggleOne'; sessionId: string }
  | { type: 'selection.toggleAll'; visibleIds: string[] }
  | { type: 'selection.clear' }
  | { type: 'confirm.open'; action: Deed }
  | { type: 'confirm.cancel' }
  | { type: 'confirm.submit' }
  | { type: 'confirm.finish' }

export const NO_SELECTION: ListSelection = { phase: 'off' }
export const NOTHING_TO_CONFIRM = { phase: 'closed' } as const

/** Returns the parts of the list's state that an action changes. */
export function changeList<Deed>(
  { query, selection, confirm, visibleCount }: ListState<Deed>,
  action: ListAction<Deed>,
  pageSize: number,
): Partial<ListState<Deed>> {
  switch (action.type) {
    case 'query.set':
      // The results of a new search are rendered from the first page on.
      return action.query === query ? {} : { query: action.query, visibleCount: pageSize }
    case 'page.loadMore':
      return { visibleCount: Math.min(visibleCount + pageSize, action.total) }
    case 'selection.toggleMode':
    case 'selection.toggleOne':
    case 'selection.toggleAll':
    case 'selection.clear':
      return { selection: changeSelection(selection, action) }
    default:
      return { confirm: changeConfirm(confirm, action) }
  }
}

type SelectionAction = Extract<ListAction<never>, { type: `selection.${string}` }>
type ConfirmStep<Deed> = Extract<ListAction<Deed>, { type: `confirm.${string}` }>

const selectionOf = (ids: Iterable<string>): ListSelection => ({ phase: 'on', ids: new Set(ids) })

function changeSelection(selection: ListSelection, action: SelectionAction): ListSelection {
  if (action.type === 'selection.toggleMode') return selection.phase === 'on' ? NO_SELECTION : selectionOf([])
  if (selection.phase === 'off') return selection
  const { ids } = selection
  switch (action.type) {
    case 'selection.toggleOne': {
      const { sessionId } = action
      return selectionOf(ids.has(sessionId) ? [...ids].filter(id => id !== sessionId) : [...ids, sessionId])
    }
    case 'selection.toggleAll': {
      const { visibleIds } = action
      const areAllSelected = visibleIds.length > 0 && visibleIds.every(id => ids.has(id))
      return selectionOf(areAllSelected ? [] : visibleIds)
    }
    case 'selection.clear':
      return ids.size > 0 ? selectionOf([]) : selection
  }
}

/** Removes entries that no longer exist from the selection. Returns the same object if there are none. */
export function withoutGone(selection: ListSelection, validIds: ReadonlySet<string>): ListSelection {
  if (selection.phase === 'off') return selection
  const valid = [...selection.ids].filter(id => validIds.has(id))
  return valid.length === selection.ids.size ? selection : selectionOf(valid)
}

function changeConfirm<Deed>(confirm: ConfirmState<Deed>, step: ConfirmStep<Deed>): ConfirmState<Deed> {
  switch (step.type) {
    case 'confirm.open':
      return confirm.phase === 'submitting' ? confirm : { phase: 'open', action: step.action }
    case 'confirm.cancel':
      return confirm.phase === 'open' ? NOTHING_TO_CONFIRM : confirm
    case 'confirm.submit':
      return confirm.phase === 'open' ? { ...confirm, phase: 'submitting' } : confirm
    case 'confirm.finish':
      return confirm.phase === 'closed' ? confirm : NOTHING_TO_CONFIRM
  }
}
