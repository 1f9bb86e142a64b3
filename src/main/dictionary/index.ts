// The personal dictionary: names and terms that a dictation must spell right.
import type { Dialogs } from '#desktop/contract'
import { deepEqual } from '#shared/snapshot/deep-equal'
import { AccountTasks } from '../backend/account-tasks'
import { isDemoModeActive } from '../base/demo-state'
import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import type { SettingsWriter } from '../settings/apply'
import type { SettingsStore } from '../settings/settings-store'
import { DictionarySync } from './dictionary-sync'
import { dictionarySyncStore } from './dictionary-sync-store'
import { dictionaryImportRequests } from './import-requests'

interface DictionaryOptions {
  userDataFolder: string
  dialogs: Pick<Dialogs, 'open'>
  settings: SettingsStore
  settingsWriter: Pick<SettingsWriter, 'applySettings'>
  account: ConstructorParameters<typeof AccountTasks>[0]
}

export function dictionaryFeature({
  userDataFolder,
  dialogs,
  settings,
  settingsWriter,
  account,
}: DictionaryOptions): Feature {
  // Shared with the synchronisation below, so that ending the tasks here, at sign-out or stop,
  // reaches the tasks it was given.
  const tasks = new AccountTasks(account)
  const baseline = dictionarySyncStore(userDataFolder)
  // The spread copies own properties only: applySettings has to be one of the writer's own, as a
  // method on a prototype would be lost.
  const sync = new DictionarySync({ ...settingsWriter, tasks, settings, baseline })
  return {
    name: 'dictionary',
    requests: dictionaryImportRequests(dialogs, settingsWriter),
    accountRefreshed: () => sync.requestDictionarySync('auth'),
    // The comparison goes by content, so a change to other settings starts no synchronisation.
    settingsChanged({ before, after, skipDictionarySync }) {
      // Don't await the synchronisation: it may change the settings, too, which has to wait until this change
      // is through.
      if (!skipDictionarySync && !deepEqual(before.dictionary, after.dictionary)) {
        void sync.requestDictionarySync('local-edit')
      }
    },
    online: () => sync.requestDictionarySync('focus'),
    woke: () => sync.requestDictionarySync('focus'),
    // Focus on other windows is ignored.
    windowFocused(window) {
      if (window === mainState.mainWindow) void sync.requestDictionarySync('focus')
    },
    // Returns the promise, so that a caller can wait for this last synchronisation before
    // signedOut ends the tasks.
    signingOut: () => sync.requestDictionarySync('focus'),
    hasUnsentEdits: () => sync.hasUnsentTerms(),
    // Counts disabled terms too, although the account never gets them.
    hasAccountData: async () => (await settings.read()).dictionary.length > 0,
    accountReplaced: email => sync.handOverTo(email),
    // The tasks end first, before the dictionary is reset. A sign-out that the user did not ask
    // for leaves the dictionary as it is, and so does demo mode.
    async signedOut({ byUser }) {
      tasks.end()
      if (byUser && !isDemoModeActive()) await sync.resetDictionaryForLogout()
    },
    flush: () => baseline.flush(),
    stop() {
      tasks.end()
      sync.stop()
    },
  }
}
