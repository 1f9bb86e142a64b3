/*
 * Checks the order and content of the groups made from a deliberately mixed list of scenes.
 */
import { expect, test } from 'vitest'
import { groupAsrScenes } from './scene-groups'

test('the default scene comes first, then the categories, then scenes without a category; each scene appears once', () => {
  const scene = (id: string, category: string | null = null) => ({
    id,
    category,
    name: id,
    description: '',
    keywords: [],
  })
  // The default scene also has a category, 'odd' names a category that isn't listed, and 'empty'
  // has no scenes. These cover the duplicate, the unknown category and the group that is dropped.
  const groups = groupAsrScenes({
    enabled: true,
    defaultSceneId: 'general',
    maxFavorites: 5,
    categories: ['health', 'empty', 'law'].map((id, order) => ({ id, name: id, order })),
    scenes: [
      scene('trial', 'law'),
      scene('odd', 'gone'),
      scene('dentist', 'health'),
      scene('general', 'law'),
      scene('plain'),
      scene('surgery', 'health'),
    ],
  })
  expect(groups.map(({ category, scenes }) => [category?.name, ...scenes.map(({ id }) => id)])).toEqual([
    [undefined, 'general'],
    ['health', 'dentist', 'surgery'],
    ['law', 'trial'],
    [undefined, 'odd', 'plain'],
  ])
})
