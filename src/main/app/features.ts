// Creates the features of this application. A new feature needs a line in the list below. Without it, the
// feature's requests are refused, and its members of the snapshot keep their defaults.
import type { Desktop } from '#desktop/contract'
import { createAccount } from '../account'
import { agentFeature } from '../agent'
import type { Feature } from '../base/feature'
import type { Host } from '../base/host'
import { mainState } from '../base/state'
import { textDestinationsOf } from '../base/text-destination'
import { createCapsule } from '../capsule'
import type { DatabaseStores, FallbackStores } from '../database'
import { createDealer } from '../dealer'
import { demoFeature } from '../demo'
import { developerTools } from '../dev'
import { createDictation } from '../dictation'
import { createAsrSession } from '../dictation/backend/speech-session'
import { transcribeRecording } from '../dictation/backend/transcribe-recording'
import { createWarmSessions } from '../dictation/warm'
import { dictionaryFeature } from '../dictionary'
import { readSystemTextReplacements } from '../dictionary/system-words'
import { historyFeature } from '../history'
import { createHotkeys } from '../hotkeys'
import { hudFeature } from '../hud'
import { installedAppsFeature } from '../installed-apps'
import { notesFeature } from '../notes'
import { noteAttachmentFiles } from '../notes/attachment-files'
import { noteAttachments } from '../notes/attachment-requests'
import { copyAttachment } from '../notes/copy-attachment'
import { deleteNote } from '../notes/deletion'
import { exportRequests } from '../notes/export/requests'
import { createPhoneMic } from '../phone-mic'
import { phrasesFeature } from '../phrases'
import { createRecordings } from '../recordings'
import { createRuntimeClient, runtimeFeature } from '../runtime'
import type { SettingsWriter } from '../settings/apply'
import { settingsRequests } from '../settings/requests'
import type { SettingsStore } from '../settings/settings-store'
import { silentModeFeature } from '../settings/silent-mode'
import { createSpeechModels } from '../speech-models'
import { speechScenesFeature } from '../speech-scenes'
import { statisticsFeature } from '../statistics'
import { Telemetry, telemetryFeature } from '../telemetry/telemetry'
import { createUpdates } from '../updates'
import type { Hook, HookArguments } from './hooks'
import type { QuitSequence } from './quit'
import { saveDraftsOf } from './save-drafts'
import { shellRequests } from './shell-requests'
import type { SnapshotHost } from './snapshot/broadcast'
import { trashFeature } from './trash'
import { urlSchemes } from './url-schemes'
import { keepMainWindowOnScreen, showMainWindow } from './windows/reveal'

/** The stores and other parts of the application with which its features are created. */
export interface Services {
  desktop: Desktop
  settings: SettingsStore
  stores: DatabaseStores | FallbackStores
  settingsWriter: SettingsWriter
  quit: QuitSequence
  /** Tells every feature what happened, as in `tell('signedIn')`. */
  tell<Name extends Hook>(hook: Name, ...args: HookArguments<Name>): Promise<void>
}

export function createFeatures({ desktop, settings, stores, settingsWriter, quit, tell }: Services): {
  features: Feature[]
  host: Omit<Host, keyof SnapshotHost>
} {
  const readDeviceId = async () => (await settings.read()).installId
  const someFeature = async (question: 'hasUnsentEdits' | 'hasAccountData') =>
    (await Promise.all(features.map(feature => feature[question]?.()))).includes(true)
  const account = createAccount({
    desktop,
    readDeviceId,
    events: {
      signedIn: () => tell('signedIn'),
      signingOut: () => tell('signingOut'),
      hasUnsentEdits: () => someFeature('hasUnsentEdits'),
      hasAccountData: () => someFeature('hasAccountData'),
      // `tell` only logs errors. Here, a feature's failure has to end the sign-in: the synchronisation that
      // follows could otherwise delete the feature's data, which the new account lacks.
      accountReplaced: async email => {
        await Promise.all(features.map(feature => feature.accountReplaced?.(email)))
      },
      signedOut: end => tell('signedOut', end),
      accountRefreshed: () => tell('accountRefreshed'),
    },
  })
  const updates = createUpdates({ desktop, readDeviceId, quit })
  const runtime = createRuntimeClient(desktop.app)
  const telemetry = new Telemetry(settings, desktop.app)
  const dealer = createDealer({ desktop, settings, notes: stores.notes, backend: account.client })
  const capsule = createCapsule({
    runtime,
    telemetry,
    showMainWindow,
    pasteIntoSite: dealer.pasteIntoSite,
  })
  const hotkeys = createHotkeys({
    runtime,
    settings,
    toggleCapsuleByHotkey: () => void capsule.host.toggleCapsuleByHotkey(),
  })
  const userDataFolder = desktop.app.folder('user-data')
  const recordings = createRecordings({ userDataFolder, stores, settings, dialogs: desktop.dialogs })
  const attachmentFiles = noteAttachmentFiles(userDataFolder)
  const filesOfNotes = { ...recordings.recordingsModule, ...attachmentFiles }
  const speech = {
    runtime,
    settings,
    telemetry,
    signIn: account.store,
    createAsrSession: () => createAsrSession(account.client),
  }
  const speechModels = createSpeechModels({
    client: account.client,
    settings,
    outside: desktop.outside,
    history: stores.history,
    understand(sessionId, language) {
      const filePath = recordings.recordingsModule.getRecordingPath(sessionId)
      return transcribeRecording(speech, { sessionId, filePath, language })
    },
  })
  const phoneMicrophone = createPhoneMic({ desktop, runtime, settings })
  const warmSessions = createWarmSessions(speech, desktop.power)
  const dictation = createDictation(
    {
      ...speech,
      backend: account.client,
      history: stores.history,
      notes: stores.notes,
      recordings: recordings.recordingsModule,
      warm: warmSessions.warm,
      phoneMic: phoneMicrophone.phoneMic,
      versions: updates.versions,
      bringLateTexts: speechModels.bringLateTexts,
      closeCapsule: () => capsule.host.closeCapsule(),
      textDestinations: () => textDestinationsOf(features),
    },
    userDataFolder,
  )
  const features: Feature[] = [
    runtimeFeature(runtime, {
      ready: () => tell('runtimeReady'),
      lost: end => tell('runtimeLost', end),
    }),
    silentModeFeature(runtime, settings),
    hudFeature,
    hotkeys.feature,
    capsule.feature,
    account.feature,
    updates.feature,
    telemetryFeature(telemetry),
    warmSessions.feature,
    dictation,
    phoneMicrophone.feature,
    dealer.feature,
    recordings.feature,
    notesFeature(stores, filesOfNotes, desktop.power),
    { name: 'exports', requests: exportRequests(stores, desktop) },
    historyFeature(stores, recordings.recordingsModule),
    phrasesFeature({ store: stores.phrases, account, readTextReplacements: readSystemTextReplacements }),
    urlSchemes({
      schemes: desktop.schemes,
      recordings: recordings.recordingsModule,
      attachmentFiles,
      attachments: stores.attachments,
    }),
    noteAttachments({ desktop, stores, settings, files: attachmentFiles, userDataFolder }),
    trashFeature(stores, settings, filesOfNotes),
    { name: 'windows', requests: shellRequests, displaysChanged: keepMainWindowOnScreen },
    { name: 'settings', requests: settingsRequests(desktop, settingsWriter, runtime) },
    dictionaryFeature({ userDataFolder, dialogs: desktop.dialogs, settings, settingsWriter, account }),
    speechModels.feature,
    speechScenesFeature({ userDataFolder, settings, account }),
    statisticsFeature(account, desktop),
    installedAppsFeature(desktop),
    agentFeature({
      desktop,
      client: account.client,
      signIn: account.store,
      stores,
      settings,
      applySettings: settingsWriter.applySettings,
      deleteNote: sessionId => deleteNote(stores, filesOfNotes, sessionId),
      copyAttachment: request => copyAttachment(request, { stores, settings, files: attachmentFiles }),
      saveDrafts: () => saveDraftsOf(mainState.mainWindow, desktop.messages, { isPageEnding: false }),
    }),
    developerTools(desktop.shortcuts, {
      ...speech,
      isPackaged: desktop.app.isPackaged,
      backend: account.client,
      accountCache: account.cache,
      warm: warmSessions.warm,
      recordings: recordings.recordingsModule,
      notes: stores.notes,
      updater: updates.updater,
      versions: updates.versions,
      registerHotkeys: hotkeys.registerHotkeys,
    }),
  ]
  if (!desktop.app.isPackaged) {
    features.push(
      demoFeature({
        settings,
        settingsWriter,
        database: stores.kind === 'database' ? stores.database : null,
        refresher: account.refresher,
        theme: desktop.theme,
        saveDrafts: () => saveDraftsOf(mainState.mainWindow, desktop.messages),
        loadTodoStore: async () => (await import('../todo/todo-store')).HelpDoTodoStore,
        demoModeChanged: () => tell('demoModeChanged'),
      }),
    )
  }
  const host = {
    ...account.feature.host,
    ...hotkeys.feature.host,
    ...dictation.host,
    ...dealer.feature.host,
  }
  return { features, host }
}
