// Speech scenes: vocabularies of a trade or a subject, one of which the user may choose for all dictations.
import { AccountTasks } from '../backend/account-tasks'
import { isDemoModeActive } from '../base/demo-state'
import type { Feature } from '../base/feature'
import type { SettingsStore } from '../settings/settings-store'
import { SceneCatalog } from './scene-catalog'
import { SceneSelection } from './scene-selection'

interface SpeechScenesOptions {
  userDataFolder: string
  settings: SettingsStore
  account: ConstructorParameters<typeof AccountTasks>[0]
}

export function speechScenesFeature({ userDataFolder, settings, account }: SpeechScenesOptions): Feature {
  const tasks = new AccountTasks(account)
  const catalog = new SceneCatalog(tasks, settings, userDataFolder)
  const selection = new SceneSelection({ tasks, settings, catalog })
  return {
    name: 'speech scenes',
    requests: { getAsrSceneCatalog: () => catalog.load() },
    accountRefreshed: () => selection.reconcileSceneSelection(),
    // Sends a newly chosen scene to the account, without delaying further changes of the settings.
    settingsChanged({ before, after }) {
      if (before.asrSceneId !== after.asrSceneId) void selection.requestSceneSelectionSync()
    },
    languageChanged: () => void catalog.load(),
    async signedOut() {
      tasks.end()
      if (!isDemoModeActive()) await selection.forget()
    },
    stop: () => tasks.end(),
  }
}
