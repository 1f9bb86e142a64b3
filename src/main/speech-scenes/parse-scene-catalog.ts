import { z } from 'zod'
import { type AsrSceneCatalog, DEFAULT_ASR_SCENE_ID } from '#shared/dictionary/speech-scenes'
import { ASR_SCENE_ID_PATTERN } from '#shared/settings/vocabulary'

const DEFAULT_MAX_FAVORITES = 5

/** A list without its invalid items, so that an unknown one of a newer back end doesn't spoil the others. */
const listOf = <Item>(item: z.ZodType<Item>) =>
  z.array(z.unknown()).transform(items => items.flatMap(value => item.safeParse(value).data ?? []))

const text = z.string().catch('')

const sceneSchema = z
  .object({
    id: z.string().regex(ASR_SCENE_ID_PATTERN),
    name: text,
    category: z.string().nullable().catch(null),
    description: text,
    keywords: listOf(z.string()).catch([]),
  })
  .transform(scene => ({ ...scene, name: scene.name || scene.id }))

const categorySchema = z
  .object({ id: z.string().min(1), name: text, order: z.number().catch(0) })
  .transform(category => ({ ...category, name: category.name || category.id }))

const catalogSchema = z.object({
  enabled: z.boolean().catch(false),
  default_scene_id: z.string().catch(DEFAULT_ASR_SCENE_ID),
  max_favorites: z.number().min(0).catch(DEFAULT_MAX_FAVORITES),
  categories: listOf(categorySchema).catch([]),
  scenes: listOf(sceneSchema),
})

/** Reads a catalogue of speech scenes from an answer of the back end. `null` if the answer isn't one. */
export function parseSceneCatalog(body: unknown): AsrSceneCatalog | null {
  const { data } = catalogSchema.safeParse(body)
  if (!data) return null
  return {
    enabled: data.enabled,
    defaultSceneId: data.default_scene_id,
    maxFavorites: data.max_favorites,
    categories: data.categories.toSorted((first, second) => first.order - second.order),
    scenes: data.scenes.filter(({ id }, index, all) => all.findIndex(scene => scene.id === id) === index),
  }
}

const preferencesSchema = z.object({
  favorite_scene_ids: listOf(z.string()),
  active_scene_id: z.string(),
  max_favorites: z.number().catch(DEFAULT_MAX_FAVORITES),
})
/** The user's active scene and favourite scenes, as stored in the account. */
export type AsrScenePrefs = z.output<typeof preferencesSchema>

export const parseScenePrefs = (body: unknown): AsrScenePrefs | null =>
  preferencesSchema.safeParse(body).data ?? null
