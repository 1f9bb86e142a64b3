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
