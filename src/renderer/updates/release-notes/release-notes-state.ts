import type { ReleaseNote, ReleaseNoteSummary } from '#shared/updates/records'

export interface ReleaseNotesState {
  /** The version whose notes are shown. */
  version: string
  /** All versions, `null` until the list is loaded. */
  index: ReleaseNoteSummary[] | null
  notes: Readonly<Record<string, ReleaseNote | 'loading' | 'failed'>>
}

export type ReleaseNotesAction =
  | { type: 'index.loaded'; index: ReleaseNoteSummary[] }
  | { type: 'version.select'; version: string }
  | { type: 'note.load'; version: string }
  | { type: 'note.loaded'; version: string; note: ReleaseNote | null }

/** "note.load" returns the same object when the note is loading or loaded: there is nothing to load. */
export function releaseNotesReducer(state: ReleaseNotesState, action: ReleaseNotesAction): ReleaseNotesState {
  const { notes } = state
  switch (action.type) {
    case 'index.loaded':
      return { ...state, index: action.index }
    case 'version.select':
      return { ...state, version: action.version }
    case 'note.load': {
      const isWanted = (notes[action.version] ?? 'failed') === 'failed'
      return isWanted ? { ...state, notes: { ...notes, [action.version]: 'loading' } } : state
    }
    case 'note.loaded':
      return { ...state, notes: { ...notes, [action.version]: action.note ?? 'failed' } }
  }
}
