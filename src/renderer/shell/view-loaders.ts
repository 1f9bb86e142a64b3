export type ViewId = 'notes' | 'phrases' | 'dictionary' | 'history' | 'stats' | 'settings'

/** The views that exist. Each has its place in `MainFrame`, which loads it when it is first shown. */
const VIEW_LOADERS: Partial<Record<ViewId, () => Promise<unknown>>> = {}

export const hasViews = Object.keys(VIEW_LOADERS).length > 0

export function hasView(id: ViewId): boolean {
  return id in VIEW_LOADERS
}

/** Whoever points at an entry is about to open it. */
export function prefetchView(id: ViewId): void {
  VIEW_LOADERS[id]?.().catch(() => {})
}
