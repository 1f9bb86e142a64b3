/** A vocabulary that the back end loads for a trade or a subject. */
export interface AsrScene {
  id: string
  name: string
  category: string | null
  description: string
  keywords: string[]
}

export interface AsrSceneCatalog {
  /** Scenes are offered at all. */
  enabled: boolean
  defaultSceneId: string
  maxFavorites: number
  /** Sorted by `order`. */
  categories: { id: string; name: string; order: number }[]
  scenes: AsrScene[]
}

export const DEFAULT_ASR_SCENE_ID = 'general'

/** The scene that counts: the selected one for as long as it is offered, else the default. */
export function resolveSceneId(selected: string | null, catalog: AsrSceneCatalog | null): string {
  if (!catalog) return selected ?? DEFAULT_ASR_SCENE_ID
  return catalog.scenes.some(({ id }) => id === selected) ? selected! : catalog.defaultSceneId
}
