/** A vocabulary for a profession or subject that the back end can use for speech recognition. */
export interface AsrScene {
  id: string
  name: string
  category: string | null
  description: string
  keywords: string[]
}

export interface AsrSceneCatalog {
  /** Whether the back end offers scenes, the vocabularies for professions and subjects. */
  enabled: boolean
  defaultSceneId: string
  maxFavorites: number
  /** Groups of scenes, sorted by `order`. */
  categories: { id: string; name: string; order: number }[]
  scenes: AsrScene[]
}

export const DEFAULT_ASR_SCENE_ID = 'general'

/** Returns the selected scene, or the default one if none is selected or the catalog no longer has it. */
export function resolveSceneId(selected: string | null, catalog: AsrSceneCatalog | null): string {
  if (!catalog) return selected ?? DEFAULT_ASR_SCENE_ID
  return catalog.scenes.some(({ id }) => id === selected) ? selected! : catalog.defaultSceneId
}
