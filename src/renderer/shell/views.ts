import { type ComponentType, lazy } from 'react'
import { HomeView } from './HomeView'

export type ViewId = 'notes' | 'phrases' | 'dictionary' | 'history' | 'stats' | 'settings'

type LoadView = () => Promise<{ default: ComponentType }>

/** The views that exist. One more is a line here; it is loaded when it is first shown or pointed at. */
const LOADERS: Partial<Record<ViewId, LoadView>> = {
  // What to do first, until there are notes. It comes with the frame.
  notes: async () => ({ default: HomeView }),
}

export const VIEWS = Object.entries(LOADERS).map(([id, load]) => ({ id: id as ViewId, View: lazy(load) }))

export function hasView(id: ViewId): boolean {
  return id in LOADERS
}

/** Whoever points at an entry is about to open it. */
export function prefetchView(id: ViewId): void {
  LOADERS[id]?.().catch(() => {})
}
