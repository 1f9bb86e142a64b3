/*
 * Splits the scene catalogue into ordered groups for display, keeping the catalogue's order within
 * each group and dropping empty groups.
 */
import type { AsrScene, AsrSceneCatalog } from '#shared/dictionary/speech-scenes'

export interface AsrSceneGroup {
  /**
   * Absent for the default scene's group and for the scenes without a known category.
   */
  category?: AsrSceneCatalog['categories'][number]
  scenes: AsrScene[]
}

/** Groups the speech scenes: the default one, then each category, then scenes without a known category. */
export function groupAsrScenes({ defaultSceneId, categories, scenes }: AsrSceneCatalog): AsrSceneGroup[] {
  const isDefault = ({ id }: AsrScene) => id === defaultSceneId
  // Taking the default scene out first keeps it from appearing again under its own category.
  const others = scenes.filter(scene => !isDefault(scene))
  const isListed = ({ category }: AsrScene) => categories.some(({ id }) => id === category)
  return [
    { scenes: scenes.filter(isDefault) },
    ...categories.map(category => ({
      category,
      scenes: others.filter(scene => scene.category === category.id),
    })),
    { scenes: others.filter(scene => !isListed(scene)) },
  ].filter(group => group.scenes.length > 0)
}
