import type { ComponentType } from 'react'
import { ViewCode } from '../base/LoadedView'
import { NotesScreen } from './NotesScreen'

export type ViewId = 'notes' | 'phrases' | 'dictionary' | 'history' | 'stats' | 'settings'

type LoadView = () => Promise<{ default: ComponentType }>

/** The views that exist. One more is a line here; it is loaded when it is first shown or pointed at. */
const LOADERS: Partial<Record<ViewId, LoadView>> = {
  // It comes with the frame.
  notes: async () => ({ default: NotesScreen }),
  phrases: async () => ({ default: (await import('../phrases/PhrasesView')).PhrasesView }),
  dictionary: async () => ({ default: (await import('../dictionary/DictionaryView')).DictionaryView }),
  history: async () => ({ default: (await import('./HistoryScreen')).HistoryScreen }),
  stats: async () => ({ default: (await import('../statistics/StatsView')).StatsView }),
  settings: async () => (await import('./SettingsScreen')).loadSettingsScreen(),
}

/** Notes are saved, and AI goes on with them, while another view is shown. */
const WORKS_WHILE_HIDDEN: ReadonlySet<string> = new Set<ViewId>(['notes'])

export const VIEWS = Object.entries(LOADERS).map(([id, load]) => ({
  id: id as ViewId,
  code: new ViewCode(load),
  worksWhileHidden: WORKS_WHILE_HIDDEN.has(id),
}))

export function hasView(id: ViewId): boolean {
  return id in LOADERS
}

/** Whoever points at an entry is about to open it. */
export function prefetchView(id: ViewId): void {
  VIEWS.find(view => view.id === id)?.code.prefetch()
}
