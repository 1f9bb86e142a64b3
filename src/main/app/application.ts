// Creates all parts of the main process and connects them.
import type { Desktop, Unsubscribe } from '#desktop/contract'
import type { Feature } from '../base/feature'
import { initHost } from '../base/host'
import { currentUiLanguage, getSystemLocale } from '../base/language'
import { hudShouldShow } from '../base/session-view'
import { mainState } from '../base/state'
import { createStores } from '../database'
import { hideHud, showHud } from '../hud/hud-window'
import { createSettingsWriter } from '../settings/apply'
import { SettingsStore } from '../settings/settings-store'
import { hasDeviceId } from './device-id'
import { createFeatures, type Services } from './features'
import { tellInTurn, tellTogether } from './hooks'
import { tellOfRecovery } from './init-database'
import { mayLoseDraftsOf } from './lost-drafts'
import { rebuildAppMenu } from './menu'
import { Messenger } from './messenger'
import { QuitSequence } from './quit'
import { saveDraftsOf } from './save-drafts'
import { createSnapshotHost } from './snapshot/broadcast'
import { snapshotRequests } from './snapshot/requests'
import { updateTrayMenu } from './tray'
import { revealMainWindow } from './windows/reveal'

export interface Composition extends Services {
  features: Feature[]
  messenger: Messenger
  /** Functions that remove the start's listeners for system events. The quit calls them. */
  undo: Unsubscribe[]
}

/** Creates the stores, the features and what they need. It opens no file and no window yet. */
export function compose(desktop: Desktop): Composition {
  const { app, dialogs, messages, permissions } = desktop
  const folder = app.folder('user-data')
  const settings = new SettingsStore({
    folder,
    platform: process.platform,
    locale: getSystemLocale,
    hidesTyping: permissions.hidesTyping,
    hasRunBefore: () => hasDeviceId(folder),
  })
  const undo: Unsubscribe[] = []
  const features: Feature[] = []
  const messenger = new Messenger(desktop, settings)
  const stores = createStores({
    userDataFolder: folder,
    interfaceLanguage: currentUiLanguage,
    forceFiles: process.env.NUV_FORCE_JSON_STORE === '1',
    recovered: recovery => tellOfRecovery(recovery, messenger),
  })

  const quit = new QuitSequence({
    ...desktop,
    features,
    stopListening() {
      for (const end of undo.splice(0)) end()
    },
    saveDrafts: () => saveDraftsOf(mainState.mainWindow, messages),
    mayLoseDrafts: () => mayLoseDraftsOf(mainState.mainWindow, dialogs),
    async flushStores() {
      const files = stores.kind === 'files' ? [stores.notes, stores.history, stores.folders] : []
      await Promise.all([settings, ...files].map(store => store.flush()))
      await tellInTurn(features, 'flush')
    },
    closeDatabase() {
      if (stores.kind === 'database') stores.database.closeDatabase()
    },
  })
  const settingsWriter = createSettingsWriter({
    ...desktop,
    settings,
    settingsChanged: change => tellInTurn(features, 'settingsChanged', change),
    languageChanged: language => tellInTurn(features, 'languageChanged', language),
  })
  const services: Services = {
    desktop,
    settings,
    stores,
    settingsWriter,
    quit,
    tell: (hook, ...args) => tellTogether(features, hook, ...args),
  }
  const created = createFeatures(services)
  features.push(...created.features)

  const sources = { settings, stores, permissions, features }
  features.push({ name: 'snapshots', requests: snapshotRequests(sources) })
  const snapshots = createSnapshotHost(sources, {
    revealMainWindow,
    follow(snapshot) {
      if (hudShouldShow(snapshot)) showHud()
      else hideHud()
      updateTrayMenu()
      rebuildAppMenu()
    },
  })
  initHost({ ...snapshots, ...created.host })
  return { ...services, features, messenger, undo }
}
