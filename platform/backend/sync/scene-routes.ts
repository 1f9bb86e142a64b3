import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import type { Account } from '../data/records'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Routes } from '../http/routes'
import { languageOf } from '../pages/page'
import type { BackendSettings } from '../settings'

const MAX_FAVORITES = 5
const DEFAULT_SCENE = 'general'
const scenes = [
  { id: DEFAULT_SCENE, category: 'everyday', zh: '通用', en: 'General' },
  { id: 'software', category: 'work', zh: '软件开发', en: 'Software' },
  { id: 'medicine', category: 'work', zh: '医疗', en: 'Medicine' },
  { id: 'law', category: 'work', zh: '法律', en: 'Law' },
]
const categories = [
  { id: 'everyday', order: 1, zh: '日常', en: 'Everyday' },
  { id: 'work', order: 2, zh: '工作', en: 'Work' },
]

const choiceSchema = z.object({
  favorite_scene_ids: z.array(z.string()).max(MAX_FAVORITES).optional(),
  active_scene_id: z.string(),
})

export function sceneRoutes(accounts: Accounts, store: Store, settings: BackendSettings): Routes {
  const offered = () => scenes.filter(({ id }) => !settings.withdrawnScenes.includes(id))

  return {
    'GET /v1/asr/scenes': accounts.authorised(call => {
      if (!settings.offersScenes) throw new Refusal(404, 'not_found', 'Speech scenes are not offered.')
      const language = languageOf(call)
      const etag = `"scenes-${offered().length}-${language}"`
      if (call.headers['if-none-match'] === etag) return { status: 304, headers: { etag }, json: null }
      return {
        headers: { etag },
        json: {
          enabled: true,
          default_scene_id: DEFAULT_SCENE,
          max_favorites: MAX_FAVORITES,
          categories: categories.map(({ id, order, [language]: name }) => ({ id, order, name })),
          scenes: offered().map(({ id, category, [language]: name }) => ({
            id,
            name,
            category,
            description: '',
            keywords: [],
          })),
        },
      }
    }),

    'GET /v1/me/asr-scenes': accounts.authorised((_, { account }) => ({ json: choiceOf(account) })),
    'PATCH /v1/me/asr-scenes': accounts.authorised(async (call, { account }) => {
      const choice = parse(choiceSchema, call.body)
      // Check only the active speech scene: a favourite one that is no longer offered does no harm.
      if (!offered().some(({ id }) => id === choice.active_scene_id)) {
        throw new Refusal(404, 'asr_scene_not_found', 'No such scene.')
      }
      await store.change(() => {
        account.scenes = { ...account.scenes, ...choice }
      })
      return { json: choiceOf(account) }
    }),
  }
}

const choiceOf = (account: Account) => ({ ...account.scenes, max_favorites: MAX_FAVORITES })
