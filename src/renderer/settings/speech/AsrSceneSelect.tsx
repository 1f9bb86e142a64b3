import { useEffect, useState } from 'react'
import { type AsrSceneCatalog, resolveSceneId } from '#shared/dictionary/speech-scenes'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { groupAsrScenes } from './scene-groups'

/** Selects a speech scene, the vocabulary of a trade or subject. Hidden while there are none. */
export function AsrSceneSelect() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const asrSceneId = useSettings(settings => settings.asrSceneId)
  const catalog = useSceneCatalog()
  if (!catalog?.enabled || catalog.scenes.length === 0) return null
  return (
    <SettingRow label={t('识别场景')} hint={t('按你的行业加载专业词库，术语更容易识别对。')}>
      <Select
        value={resolveSceneId(asrSceneId, catalog)}
        onChange={value => change({ asrSceneId: value })}
        ariaLabel={t('识别场景')}
      >
        {groupAsrScenes(catalog).map(({ category, scenes }) => {
          const options = scenes.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))
          return category ? (
            <optgroup key={category.id} label={category.name}>
              {options}
            </optgroup>
          ) : (
            options
          )
        })}
      </Select>
    </SettingRow>
  )
}

/** Loads the speech scenes when the tab is shown or the language changes. Meanwhile, the old ones stay. */
function useSceneCatalog(): AsrSceneCatalog | null {
  const api = useDesktopApi()
  const { language } = useI18n()
  const [catalog, setCatalog] = useState<AsrSceneCatalog | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names of the scenes are in the page's language
  useEffect(() => {
    let isWanted = true
    const show = (found: AsrSceneCatalog | null) => isWanted && setCatalog(found)
    api.getAsrSceneCatalog().then(show, () => show(null))
    return () => {
      isWanted = false
    }
  }, [api, language])
  return catalog
}
